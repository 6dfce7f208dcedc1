// Layers are peeled with a depth buffer of their own, so the programs look up what the opaque surfaces hide. The
// stencil count does not tell: of faces that coincide it counts each, though they make one layer.

const float c_depthStep = 1.0 / 16777216.0;  // of 24 bits: reading a depth may round it otherwise than testing it does

/// Whether an opaque surface lies before the fragment or at its place. Without a depth target the texture reads as 0.
bool isHidden(sampler2D sceneDepths) {
  float depth = texelFetch(sceneDepths, ivec2(gl_FragCoord.xy), 0).r;
  return depth != 0.0 && depth <= gl_FragCoord.z + c_depthStep;
}
