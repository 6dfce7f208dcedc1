#include "surfel_vertex.glsl"

layout(location = 6) in vec3 TANGENT0;
layout(location = 7) in vec3 BINORMAL0;

void main() {
  mat2x3 axes = TANGENT0 == vec3(0) ? getDiscAxes() : mat2x3(TANGENT0, BINORMAL0);
  if (dot(cross(axes[0], axes[1]), getNormal()) < 0.0) axes[1] = -axes[1];
  vec3 position = POSITION0;
#if PASS == 0
  // The depth lies a radius behind the splat, so that the next pass takes all splats of the nearest surface. Scaling
  // about the eye keeps the pixels that it covers.
  vec3 fromEye = position - fromView(vec4(0, 0, 0, 1));
  float growth = max(length(axes[0]), length(axes[1])) / length(fromEye);
  position += fromEye * growth;
  axes *= 1.0 + growth;
#endif
  writeSurfel(position, axes);
}
