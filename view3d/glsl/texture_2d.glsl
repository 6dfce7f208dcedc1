layout(std140, binding = 25) uniform cbTexture2D {
  mat4 matTextureTransform;
  int iMinFilter, iMagFilter, iMipFilter, iAddressU, iAddressV;
  uint uiBorderColor;
  float fUTexelOffset, fVTexelOffset;
};
