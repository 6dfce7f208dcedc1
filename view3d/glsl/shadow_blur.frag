layout(std140, binding = 32) uniform cbShadowMapVarianceFilter {
  float fFilterWidth, fStepSize, fTextureWidth;
  int bVertical;
};

layout(location = 0) out vec4 target0;

uniform sampler2D texBlur;

/// Beyond the border nothing casts a shadow.
vec2 getMoments(ivec2 texel) {
  ivec2 nearest = clamp(texel, ivec2(0), textureSize(texBlur, 0) - 1);
  return texel == nearest ? texelFetch(texBlur, nearest, 0).rg : vec2(1);
}

// A box filter. With an even width it covers half of the texels at both its ends.
void main() {
  ivec2 way = int(fStepSize) * (bVertical != 0 ? ivec2(0, 1) : ivec2(1, 0));
  int reach = int(fFilterWidth / 2.0);
  vec2 sum = vec2(0);
  for (int i = -reach; i <= reach; ++i) {
    float weight = min(fFilterWidth / 2.0 + 0.5 - abs(float(i)), 1.0);
    sum += weight * getMoments(ivec2(gl_FragCoord.xy) + i * way);
  }
  target0 = vec4(sum / fFilterWidth, 0, 0);
}
