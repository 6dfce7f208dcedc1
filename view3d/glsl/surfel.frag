#include "blocks.glsl"
#include "output.glsl"

layout(location = 0) in vec2 place;
layout(location = 1) flat in vec4 color;

void main() {
  if (dot(place, place) > 1.0) discard;
#ifdef NoColors
  writeDepth();
#else
  writeColor(color);
#endif
}
