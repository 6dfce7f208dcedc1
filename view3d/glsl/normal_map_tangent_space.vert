#include "phong_vertex.glsl"

layout(location = 6) in vec4 TANGENT0;  // w: -1 where the texture is mirrored
layout(location = 8) in vec2 TEXCOORD0;

layout(location = 3) out vec2 mapPlace;
layout(location = 4) out vec4 worldTangent;

layout(std140, binding = 22) uniform cbNormalMapTangentSpace { vec2 stretchFactor; };

void main() {
  writePhongVertex();
  litColor = getBaseColor(NORMAL0, COLOR0);  // the fragment stage lights it
  mapPlace = TEXCOORD0 * stretchFactor;
  worldTangent = vec4(TANGENT0.xyz * mat3(matWorld), TANGENT0.w * sign(determinant(mat3(matWorld))));
}
