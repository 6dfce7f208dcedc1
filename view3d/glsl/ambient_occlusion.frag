#include "texture_2d_fragment.glsl"

layout(location = 3) in vec2 texturePlace;
layout(location = 4) in float occlusion;

layout(std140, binding = 16) uniform cbAmbientOcclusion { float fAOFactor, fAOMinThreshold; };

/// From 1 up to the threshold it falls smoothly to 0.
float getBrightness() {
  float above = max(clamp(occlusion * fAOFactor, 0.0, 1.0) - fAOMinThreshold, 0.0);
  float t = above / max(1.0 - fAOMinThreshold, 1e-20);
  return 1.0 - t * t * t * (t * (6.0 * t - 15.0) + 10.0);
}

void main() {
#ifdef Texture2D
  vec4 color = getTexturedColor(texturePlace);
#else
  vec4 color = getPhongColor();
#endif
#ifdef AO
  color = vec4(color.rgb * getBrightness(), litColor.a);
#endif
  writeFragment(color);
}
