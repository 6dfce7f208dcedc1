#include "phong_vertex.glsl"

void main() {
  placeVertex(POSITION0);
  lightVertex(POSITION0, NORMAL0, materialDiffuse);
}
