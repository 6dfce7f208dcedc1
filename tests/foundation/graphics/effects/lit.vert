#include "lit.glsl"

layout(location = 0) in vec3 POSITION0;
layout(location = 3) in vec3 NORMAL0;
layout(location = 4) in vec4 COLOR0;
layout(location = 8) in vec2 TEXCOORD0;

layout(location = 0) out vec4 color;
layout(location = 1) out vec2 texCoord;

void main() {
  gl_Position = vec4(POSITION0, 1) * matWorldViewProj;
  gl_ClipDistance[0] = 1.0;
  color = vec4(COLOR0.rgb * max(dot(NORMAL0, lightDirection), 0.0), COLOR0.a);
  texCoord = TEXCOORD0;
}
