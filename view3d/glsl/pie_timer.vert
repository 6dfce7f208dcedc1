layout(location = 0) in vec4 POSITION0;  // in clip space already
layout(location = 8) in vec2 TEXCOORD0;

layout(location = 0) out vec2 texCoord;

void main() {
  gl_Position = POSITION0;
  gl_ClipDistance[0] = 1.0;
  texCoord = TEXCOORD0;
}
