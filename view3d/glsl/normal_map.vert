#include "normal_map.glsl"
#include "phong_vertex.glsl"

layout(location = 8) in vec2 TEXCOORD0;

layout(location = 3) out vec2 confidences;  // in each of the maps
layout(location = 4) out vec4 mapPlaces;
layout(location = 5) out vec3 objectNormal;

void main() {
  placeVertex(POSITION0);
  objectNormal = NORMAL0;  // the maps are projected in the object's space, too
  litColor = getBaseColor(NORMAL0, COLOR0);  // the fragment stage lights it
  confidences = TEXCOORD0;
  vec4 position = vec4(POSITION0, 1);
  mapPlaces = vec4((position * matTextureTransform0).xy, (position * matTextureTransform1).xy);
}
