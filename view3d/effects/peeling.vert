layout(location = 0) in vec4 POSITION0;
layout(location = 8) in vec2 TEXCOORD0;

layout(location = 0) out vec2 texCoord;

layout(std140, binding = 7) uniform cbDepthPeelingSRT {
  float fUOffset, fVOffset;
  uint iLayer;
};

void main() {
  gl_Position = POSITION0;
  gl_ClipDistance[0] = 1.0;
  texCoord = TEXCOORD0 + vec2(fUOffset, fVOffset);
}
