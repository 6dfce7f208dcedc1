layout(std140, binding = 26) uniform cbTexture3D {
  mat4 matTextureTransform;
  int iMinFilter, iMagFilter, iMipFilter, iAddressU, iAddressV, iAddressW;
  uint uiBorderColor;
};
