layout(location = 0) in vec2 place;
layout(location = 1) flat in vec4 color;

layout(location = 0) out vec4 target0;

const float c_falloff = 4.0;  // of the Gaussian weight: 2 % is left at the rim

void main() {
  float square = dot(place, place);
  if (square > 1.0) discard;
  target0 = vec4(color.rgb, exp(-c_falloff * square));
}
