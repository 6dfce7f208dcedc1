#include "phong_fragment.glsl"
#include "texture_2d.glsl"
#include "texture_sampling.glsl"

uniform sampler2D tex_2D;

/// The Phong colour of a surface that has the texture's colour and alpha at these coordinates.
vec4 getTexturedColor(vec2 place) {
  vec2 wrapped = wrap(vec3(place, 0), iAddressU).xy;
  if (iMagFilter == c_pointFilter) {
    vec2 halfTexel = vec2(fUTexelOffset, fVTexelOffset);
    wrapped = (2.0 * floor(0.5 * wrapped / halfTexel) + 1.0) * halfTexel;
  }
  // With the slopes of the wrapped place, its jumps would select the smallest mipmap.
  vec4 texel = textureGrad(tex_2D, wrapped, dFdx(place), dFdy(place));
  return getPhongColor(litColor * withBorder(texel, vec3(place, 0), iAddressU, uiBorderColor));
}
