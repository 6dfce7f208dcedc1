// The passes over the surfaces of a CSG product. CSGPasses.cpp says which target each texture holds.

#include "csg.glsl"
#include "scene_depths.glsl"

layout(location = 0) out vec4 target0;

uniform sampler2D texClip, texDepth, texCompositing;

float here(sampler2D tex) { return texelFetch(tex, ivec2(gl_FragCoord.xy), 0).r; }
bool holdsSurface(float depth) { return depth != 0.0 && depth != 1.0; }
bool liesAt(float depth) { return abs(gl_FragCoord.z - depth) < fZTolerance; }

void main() {
  float z = gl_FragCoord.z;
  float result = z;

#if defined(WriteZNoKill) || defined(WriteZWithKill)
  result = z / gl_FragCoord.w;  // before the perspective division, near layers are told apart better
#ifdef WriteZWithKill
  if (result < here(texClip) * fZShift) discard;
#endif

#elif defined(WriteZProjected) && defined(Transparency)
  if (z < here(texClip)) discard;
#ifdef AssertInFront
  if (here(texDepth) < z) discard;
#endif

#elif defined(WriteZProjected) && defined(AssertInFront)
  if (here(texClip) < z) discard;

#elif defined(AdaptFilterDepthTexture)
  result = max(z, here(texClip));

#elif defined(Complexity1)
  result = holdsSurface(here(texClip)) ? 1.0 : 0.0;

#elif defined(Complexity2)
  result = 1.0;

#elif defined(HandleOpenUncompletedObjectsWriteZProjected)
  if (here(texClip) != 0.0) discard;
#ifdef Transparency
  if (z <= here(texDepth) + fZTolerance) discard;
#endif
#ifdef AssertInFront
  if (here(texCompositing) < z) discard;
#endif

#elif defined(DepthTexture)
  if (!liesAt(here(texClip))) discard;

#elif defined(TransparencyAdaptMultiCSGDepthTex) || defined(DepthTextureComplexityTransparency) || \
    defined(TransparencyFirstPeel) || defined(TransparencyPeelLayer)
  float layer = here(texClip);
  if (!holdsSurface(layer) || !liesAt(layer)) discard;
#ifdef TransparencyPeelLayer
  float peeled = here(texDepth);
  if (peeled == 1.0 || peeled * fZShift >= z || isHidden(texCompositing)) discard;
#endif
#endif

  target0 = vec4(result, 0, 0, 0);
}
