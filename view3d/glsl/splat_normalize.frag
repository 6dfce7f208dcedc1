#include "blocks.glsl"

layout(location = 0) out vec4 target0;

uniform sampler2D texAccumulation;

void main() {
  vec4 sum = texelFetch(texAccumulation, ivec2(gl_FragCoord.xy), 0);
  if (sum.a == 0.0) discard;  // no splat covers this pixel
  target0 = vec4(sum.rgb / sum.a, materialDiffuse.a);
}
