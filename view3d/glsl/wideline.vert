#include "position.glsl"
#include "wideline.glsl"

layout(location = 0) in vec3 POSITION0;  // corner: end of the segment, middle part or cap, side
layout(location = 1) in vec3 POSITION1;  // start of the segment
layout(location = 2) in vec3 POSITION2;  // its end
layout(location = 4) in vec4 COLOR0;
layout(location = 5) in vec4 COLOR1;

layout(location = 0) out vec4 color;
layout(location = 1) flat out vec4 segment;  // both ends in pixels

vec2 toPixels(vec4 clip) { return clip.xy / clip.w * screenScale + screenOffset; }

void main() {
  vec4 start = vec4(POSITION1, 1) * matWorldViewProj;
  vec4 end = vec4(POSITION2, 1) * matWorldViewProj;
  // What lies behind the eye has no place on the screen: the segment begins at the near plane.
  if (start.z < 0.0 != end.z < 0.0) {
    vec4 cut = mix(start, end, start.z / (start.z - end.z));
    if (start.z < 0.0) {
      start = cut;
    } else {
      end = cut;
    }
  }
  vec2 startPixel = toPixels(start), endPixel = toPixels(end);
  segment = vec4(startPixel, endPixel);

  float len = distance(startPixel, endPixel);
  vec2 along = len < 1e-5 ? vec2(1, 0) : (endPixel - startPixel) / len;
  vec2 across = vec2(along.y, -along.x);
  bool atStart = POSITION0.x < 0.0;
  vec4 clip = atStart ? start : end;
  vec2 pixel = atStart ? startPixel : endPixel;
  float reach = 1.01 * fHalfWidth;
  if (POSITION0.y < 0.0) pixel += reach * sign(POSITION0.x) * along;
  pixel -= reach * sign(POSITION0.z) * across;
  setPosition(vec4((pixel - screenOffset) / screenScale * clip.w, clip.z * fDepthMultiplier, clip.w));

#ifdef VC
  color = atStart ? COLOR0 : COLOR1;
#else
  color = materialDiffuse;
#endif
}
