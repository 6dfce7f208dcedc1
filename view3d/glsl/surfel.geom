// One triangle around each ellipse; the fragment stage cuts the ellipse out of it.

#include "position.glsl"

layout(points) in;
layout(triangle_strip, max_vertices = 3) out;

layout(location = 0) in vec4 centre[];
layout(location = 1) in vec4 firstAxis[];
layout(location = 2) in vec4 secondAxis[];
layout(location = 3) in vec4 surfelColor[];

layout(location = 0) out vec2 place;  // the ellipse is the unit circle
layout(location = 1) flat out vec4 color;

void emitCorner(vec2 corner) {
  setPosition(centre[0] + firstAxis[0] * corner.x + secondAxis[0] * corner.y);
  place = corner;
  color = surfelColor[0];
  EmitVertex();
}

void main() {
  emitCorner(vec2(2, 0));
  emitCorner(vec2(-1, sqrt(3.0)));
  emitCorner(vec2(-1, -sqrt(3.0)));
}
