// Samplers are fixed, so programs follow a texture object's wrap mode themselves.

const int c_pointFilter = 1;              // as Graphics::ETextureFilter
const int c_repeat = 1, c_firstBorder = 2;  // as Graphics::ETextureWrapMode

vec3 wrap(vec3 place, int mode) { return mode == c_repeat ? fract(place) : place; }

/// The texel, or beyond the texture's edges the border colour 0xAARRGGBB when the mode has one.
vec4 withBorder(vec4 texel, vec3 place, int mode, uint borderColor) {
  bool isBorder = mode >= c_firstBorder && place != clamp(place, 0.0, 1.0);
  return isBorder ? unpackUnorm4x8(borderColor).bgra : texel;
}
