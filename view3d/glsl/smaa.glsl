// What the three passes of the anti-aliasing share. All their pictures have the same size.
//
// Edges:   red is 1 for an edge at the pixel's left, green for one at its top.
// Weights: red is what the pixel takes from the one above, green what that takes from it; blue and alpha are the same
//          for the one at its left.

layout(std140, binding = 34) uniform cbSMAA {
  vec4 metrics;  // 1 / width, 1 / height, width, height
  vec4 subsampleIndices;
  float blendFactor, threshld, maxSearchSteps, maxSearchStepsDiag, cornerRounding;
};

layout(location = 0) out vec4 target0;

/// Of the pixel that far from this one; beyond the border, of the nearest one within.
vec4 fetch(sampler2D picture, ivec2 offset) {
  return texelFetch(picture, clamp(ivec2(gl_FragCoord.xy) + offset, ivec2(0), ivec2(metrics.zw) - 1), 0);
}
