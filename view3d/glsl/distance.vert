#include "distance.glsl"
#include "phong_vertex.glsl"

// For each depth camera: x, y and w of the clip position, and the distance from the near plane.
layout(location = 3) out vec4 seenBy0;
layout(location = 4) out vec4 seenBy1;

void main() {
  writePhongVertex();
  vec4 position = vec4(POSITION0, 1);
  seenBy0 = vec4((position * matLocalToTexture0).xyw, (position * matLocalToCam0).z);
  seenBy1 = vec4((position * matLocalToTexture1).xyw, (position * matLocalToCam1).z);
}
