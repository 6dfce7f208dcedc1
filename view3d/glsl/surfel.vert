#include "surfel_vertex.glsl"

void main() { writeSurfel(POSITION0, getDiscAxes()); }
