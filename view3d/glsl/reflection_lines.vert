#include "phong_vertex.glsl"

layout(location = 3) out vec2 texturePlace;

void main() {
  writePhongVertex();
  mat3 toView = mat3(matWorldViewIT);
  vec3 mirrored = reflect(getUnit((viewPosition - POSITION0) * toView), getUnit(NORMAL0 * toView));
  texturePlace = getUnit(mirrored + vec3(0, 0, 1)).xy * 0.5 + 0.5;  // in a sphere map
}
