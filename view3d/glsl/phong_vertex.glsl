// The vertex stage of the Phong family. A member's own outputs start at location 3.
//
// Programs need not care for passes without colours: what the fragment stage does not read is dropped by the linker.

#include "lighting.glsl"
#include "position.glsl"

layout(location = 0) in vec3 POSITION0;
layout(location = 3) in vec3 NORMAL0;
layout(location = 4) in vec4 COLOR0;

layout(location = 0) out vec3 worldNormal;
layout(location = 1) out vec3 toEye;
layout(location = 2) out vec4 litColor;

/// Position and normal are in the object's space.
void lightVertex(vec3 position, vec3 normal, vec4 baseColor) {
  worldNormal = toWorldNormal(normal);
  toEye = viewPosition - (vec4(position, 1) * matWorld).xyz;
  litColor = getLitColor(worldNormal, baseColor);
}

void placeVertex(vec3 position) { setPosition(vec4(position, 1) * matWorldViewProj); }

/// All that plain Phong does with a vertex.
void writePhongVertex() {
  placeVertex(POSITION0);
  lightVertex(POSITION0, NORMAL0, getBaseColor(NORMAL0, COLOR0));
}
