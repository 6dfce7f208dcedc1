layout(location = 0) out vec4 target0;

uniform sampler2D texAccumulation, texCounter;

void main() {
  vec4 sums = texelFetch(texAccumulation, ivec2(gl_FragCoord.xy), 0);
  float count = texelFetch(texCounter, ivec2(gl_FragCoord.xy), 0).r;
  if (count == 0.0 || sums.a == 0.0) discard;
  // As if all surfaces had the average opacity.
  target0 = vec4(sums.rgb / sums.a, 1.0 - pow(max(1.0 - sums.a / count, 0.0), count));
}
