#include "phong_vertex.glsl"

layout(std140, binding = 13) uniform cbPhongTube { float fDisplacementAlongNormal, fDepthMultiplier; };

void main() {
  vec3 position = POSITION0 + getUnit(NORMAL0) * fDisplacementAlongNormal;
  setPosition((vec4(position, 1) * matWorldViewProj) * vec4(1, 1, fDepthMultiplier, 1));
#if defined(VC) || defined(VCMultAlpha)
  lightVertex(position, NORMAL0, getBaseColor(NORMAL0, COLOR0));
#else
  lightVertex(position, NORMAL0, materialDiffuse);
#endif
}
