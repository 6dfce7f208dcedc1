layout(location = 0) in vec4 POSITION0;
layout(location = 4) in vec4 COLOR0;
layout(location = 8) in vec2 TEXCOORD0;

layout(location = 0) out vec4 color;
layout(location = 1) out vec2 texCoord;

layout(std140, binding = 9) uniform cbEffectSimple {
  mat4 matWorldViewProj;
  vec4 materialDiffuse;
};

void main() {
#if defined(Color) || defined(ColorTexture) || defined(DepthTexture)
  gl_Position = POSITION0;  // in clip space already
#else
  gl_Position = vec4(POSITION0.xyz, 1) * matWorldViewProj;
#endif
  gl_ClipDistance[0] = 1.0;
#ifdef Material
  color = materialDiffuse;
#else
  color = COLOR0;
#endif
  texCoord = TEXCOORD0;
}
