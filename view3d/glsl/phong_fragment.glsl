// The fragment stage of the Phong family. A program discards what it must and ends with writeFragment, in every pass.

#include "lighting.glsl"
#include "output.glsl"

layout(location = 0) in vec3 worldNormal;
layout(location = 1) in vec3 toEye;
layout(location = 2) in vec4 litColor;

/// The Phong colour of this fragment, from a lit colour that a texture may have changed.
vec4 getPhongColor(vec4 lit) { return addHighlight(lit, getHighlight(worldNormal, toEye)); }
vec4 getPhongColor() { return getPhongColor(litColor); }

/// In passes without colours the compiler drops all that went into the colour.
void writeFragment(vec4 color) {
#ifdef NoColors
  writeDepth();
#else
  writeColor(color);
#endif
}
