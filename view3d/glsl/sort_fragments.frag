#include "blocks.glsl"
#include "fragment_lists.glsl"

layout(location = 0) out vec4 target0;

const uint c_none = 0xFFFFFFFFu;
const float c_invisible = 1.0 / 1024.0;

/// The nearest fragment of the list behind the given one. Of equal depths the one drawn later is in front.
uint findNext(uint first, uint previous, inout float depth) {
  uint nearest = c_none;
  float nearestDepth = 2.0;
  for (uint i = first; i != c_none; i = fragments[i].next) {
    float own = fragments[i].depth;
    bool isBehind = own > depth || (own == depth && i < previous);
    if (isBehind && (own < nearestDepth || (own == nearestDepth && i > nearest))) {
      nearest = i;
      nearestDepth = own;
    }
  }
  depth = nearestDepth;
  return nearest;
}

// Sorts by selection, from the front: lists are short, and this way none is too long.
void main() {
  // Helper invocations may read zeros from buffers, and would walk around in element 0 for ever.
  uint first = gl_HelperInvocation ? c_none : startOffsets[getPixelIndex()];
  vec3 sum = vec3(0);
  float transmitted = 1.0, depth = -1.0;
  uint current = c_none;
  while (transmitted > c_invisible) {
    current = findNext(first, current, depth);
    if (current == c_none) break;
    vec4 color = unpackUnorm4x8(fragments[current].color);
    sum += transmitted * color.a * color.rgb;
    transmitted *= 1.0 - color.a;
  }
  if (transmitted == 1.0) discard;
  target0 = vec4(sum / (1.0 - transmitted), 1.0 - transmitted);  // blending multiplies by alpha again
}
