#include "phong_vertex.glsl"

void main() { writePhongVertex(); }
