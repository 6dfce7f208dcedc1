#include "wideline.glsl"

layout(location = 0) in vec4 color;
layout(location = 1) flat in vec4 segment;

layout(location = 0) out vec4 target0;

void main() {
  // The ends are round: only what is near enough to the segment stays.
  vec2 pixel = gl_FragCoord.xy + 0.5;  // screenOffset has this half, too
  vec2 along = segment.zw - segment.xy;
  float t = clamp(dot(pixel - segment.xy, along) / max(dot(along, along), 1e-10), 0.0, 1.0);
  if (distance(pixel, segment.xy + t * along) > fHalfWidth) discard;
  target0 = color;
}
