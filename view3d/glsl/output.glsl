// Writes a fragment as the pass wants it. Programs call writeColor at their end, or writeDepth in passes with NoColors.

#include "transparency.glsl"

layout(location = 0) out vec4 target0;

#if defined(TransparencyDepthPeelingSRTPeelLayer) || defined(TransparencyDepthPeelingMRTPeelLayer)
#include "scene_depths.glsl"
uniform sampler2D texSceneDepth;
#endif

#if defined(TransparencyDepthPeelingSRTPeelLayer)
uniform sampler2D texDepthSRT;
bool isOutsideLayer() {
  float depth = texelFetch(texDepthSRT, ivec2(gl_FragCoord.xy), 0).r;
  return depth == 1.0 || depth * zShiftSRT >= gl_FragCoord.z || isHidden(texSceneDepth);
}
#elif defined(TransparencyDepthPeelingMRTPeelLayer)
uniform sampler2D texDepthMRT;
bool isOutsideLayer() {
  float depth = texelFetch(texDepthMRT, ivec2(gl_FragCoord.xy), 0).r;
  return depth == 1.0 || depth * zShiftMRT >= gl_FragCoord.z || isHidden(texSceneDepth);
}
#else
bool isOutsideLayer() { return false; }
#endif

#if defined(NoColors)

void writeDepth() {
  if (isOutsideLayer()) discard;
  target0 = vec4(gl_FragCoord.z, 0, 0, 0);
}

#elif defined(TransparencyDepthPeelingMRTFirstPass) || defined(TransparencyDepthPeelingMRTPeelLayer)

layout(location = 1) out vec4 target1;

void writeColor(vec4 color) {
  if (isOutsideLayer()) discard;
#if defined(TransparencyDepthPeelingMRTFirstPass)
  target0 = vec4(color.rgb * color.a, 1.0 - color.a);
#else
  target0 = vec4(color.rgb * color.a, color.a);
#endif
  target1 = vec4(gl_FragCoord.z, 0, 0, 0);
}

#elif defined(TransparencyWeightedAverage)

layout(location = 1) out vec4 target1;

void writeColor(vec4 color) {
  target0 = vec4(color.rgb * color.a, color.a);
  target1 = vec4(1);
}

#elif defined(TransparencyLinkedLists)

layout(early_fragment_tests) in;

#include "fragment_lists.glsl"

void writeColor(vec4 color) {
  uint pixel = getPixelIndex();
  if (pixel >= startOffsets.length()) return;
  uint index = atomicAdd(fragmentCount, 1u);
  if (index >= fragments.length()) return;
  uint next = atomicExchange(startOffsets[pixel], index);
  fragments[index] = SFragment(next, packUnorm4x8(color), gl_FragCoord.z);
}

#else

void writeColor(vec4 color) { target0 = color; }

#endif
