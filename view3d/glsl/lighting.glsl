// The Phong lighting model, for any stage. Normals and directions are those of the world and need no unit length.

#include "blocks.glsl"

vec3 toWorldNormal(vec3 normal) { return normal * mat3(matWorldIT); }

/// The unlit colour of a vertex with that normal in the object's space.
vec4 getBaseColor(vec3 normal, vec4 vertexColor) {
#if defined(VC)
  return vec4(vertexColor.rgb, materialDiffuse.a);
#elif defined(VCMultAlpha)
  return vec4(vertexColor.rgb, materialDiffuse.a * vertexColor.a);
#else
  float viewZ = dot(normal, matWorldViewIT[2].xyz);  // negative towards the eye
  vec4 base = vec4(viewZ < 0.0 ? materialDiffuse.rgb : materialDiffuseBackFace, materialDiffuse.a);
#ifdef VertexAlpha
  base.a *= vertexColor.a;
#endif
  return base;
#endif
}

/// The base colour under the diffuse and ambient light of the first lights.
vec4 getLitColor(vec3 normal, vec4 base, int lightCount) {
  normal = getUnit(normal);
  vec3 diffuse = vec3(0), ambient = vec3(0);
  for (int i = 0; i < lightCount; ++i) {
    float d = dot(normal, lights[i].direction);
    if (d > 0.0 || lights[i].bTwoSidedLighting != 0) diffuse += lights[i].diffuse.rgb * abs(d);
    ambient += lights[i].ambient;
  }
  return vec4(clamp(diffuse * base.rgb + ambient * materialAmbient, 0.0, 1.0), base.a);
}

/// Under all lights; missing ones are black. A loop of fixed length is unrolled. One up to iNumberOfLights
/// costs the software renderer a quarter of its time for the vertices, even when it has nothing to do.
vec4 getLitColor(vec3 normal, vec4 base) { return getLitColor(normal, base, lights.length()); }

/// Of the first light only.
vec3 getHighlight(vec3 normal, vec3 toEye) {
  if (bSpecular == 0) return vec3(0);
  vec3 middle = getUnit(lights[0].direction + getUnit(toEye));
  float s = dot(getUnit(normal), middle);
  if (s <= 0.0 && lights[0].bTwoSidedLighting == 0) return vec3(0);
  return pow(abs(s), fMaterialPower) * lights[0].specular * materialSpecular;
}

/// The finished colour: the lit one with the highlight and the surface's own light.
vec4 addHighlight(vec4 lit, vec3 highlight) {
  return vec4(clamp(lit.rgb + highlight + materialEmissive, 0.0, 1.0), lit.a);
}
