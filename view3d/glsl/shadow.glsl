// What the programs share that draw shadows on a surface.

layout(location = 0) out vec4 target0;

uniform sampler2D texShadowMap;

/// What lies outside the map is lit: a sampler that clamps would draw its border out into streaks.
bool isInMap(vec2 place, float margin) { return all(lessThanEqual(abs(place - 0.5), vec2(0.5 + margin))); }

/// In a map of depths, at texture coordinates and a depth. What lies beyond the far plane counts as lying on it.
float getShadow(vec3 place) {
  const float c_bias = 2e-6;  // a surface does not shade itself
  float nearest = textureLod(texShadowMap, place.xy, 0).r;
  return float(isInMap(place.xy, 0.0) && nearest < min(place.z, 1.0) - c_bias);
}

void writeShadow(float opacity) {
  if (opacity <= 0.0) discard;
  target0 = vec4(0, 0, 0, opacity);
}
