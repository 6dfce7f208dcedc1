#include "phong_vertex.glsl"

layout(location = 3) out vec2 texturePlace;

void main() {
  writePhongVertex();
  vec3 toEyeInView = -(vec4(POSITION0, 1) * matWorldView).xyz;
  vec3 mirrored = reflect(getUnit(toEyeInView), getUnit(NORMAL0 * mat3(matWorldViewIT)));
  texturePlace = getUnit(mirrored + vec3(0, 0, 1)).xy * 0.5 + 0.5;  // in a sphere map
}
