layout(location = 0) in vec4 POSITION0;  // in clip space
layout(location = 4) in vec4 COLOR0;
layout(location = 8) in vec2 TEXCOORD0;

layout(location = 0) out vec4 color;
layout(location = 1) out vec2 texCoord;

void main() {
  gl_Position = POSITION0;
  gl_ClipDistance[0] = 1.0;
  color = COLOR0;
  texCoord = TEXCOORD0;
}
