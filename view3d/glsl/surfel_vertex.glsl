// The vertex stage of surfels and splats: it lights the point and hands its ellipse, in clip space, to surfel.geom.

#include "lighting.glsl"

layout(location = 0) in vec3 POSITION0;
layout(location = 3) in vec3 NORMAL0;
layout(location = 4) in vec4 COLOR0;
layout(location = 13) in float PSIZE0;  // the diameter; 0 when the vertices have none

layout(std140, binding = 23) uniform cbPhongSurfel {
  vec4 materialDiffuseBackfaces;
  float fSurfelDiameter, fShiftFactor;
};

layout(location = 0) out vec4 centre;
layout(location = 1) out vec4 firstAxis;
layout(location = 2) out vec4 secondAxis;
layout(location = 3) out vec4 surfelColor;

/// From the view's space to the object's.
vec3 fromView(vec4 v) { return (matWorldViewIT * v).xyz; }

bool hasNormal() { return NORMAL0 != vec3(0); }
vec3 getNormal() { return getUnit(hasNormal() ? NORMAL0 : fromView(vec4(0, 0, -1, 0))); }
float getRadius() { return (fSurfelDiameter + PSIZE0) / 2.0; }

/// The half axes of the disc, ordered so that its front face lies on the side of the normal.
mat2x3 getDiscAxes() {
  vec3 normal = getNormal();
  vec3 first = getUnit(cross(normal, abs(normal.x) < 0.6 ? vec3(1, 0, 0) : vec3(0, 1, 0))) * getRadius();
  return mat2x3(first, cross(normal, first));
}

vec3 getSurfelColor(bool facesViewer) {
#ifdef VC
  vec3 base = COLOR0.rgb;
#else
  vec3 base = facesViewer ? materialDiffuse.rgb : materialDiffuseBackfaces.rgb;
  if (!hasNormal()) base = materialEmissive != vec3(0) ? materialEmissive : materialDiffuse.rgb;
#endif
  if (!hasNormal()) return base;
  vec3 normal = toWorldNormal(NORMAL0), toEye = viewPosition - (vec4(POSITION0, 1) * matWorld).xyz;
  return addHighlight(getLitColor(normal, vec4(base, 1)), getHighlight(normal, toEye)).rgb;
}

/// Centre and half axes are in the object's space.
void writeSurfel(vec3 position, mat2x3 axes) {
  centre = vec4(position + getNormal() * (fShiftFactor * getRadius()), 1) * matWorldViewProj;
  firstAxis = vec4(axes[0], 0) * matWorldViewProj;
  secondAxis = vec4(axes[1], 0) * matWorldViewProj;
  // The sense in which the axes turn on the screen, in either projection.
  float sense = determinant(mat3(firstAxis.xyw, secondAxis.xyw, centre.xyw)) * determinant(mat3(matWorld));
  surfelColor = vec4(getSurfelColor(sense < 0.0), materialDiffuse.a);
}
