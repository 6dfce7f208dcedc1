layout(std140, binding = 21) uniform cbPhongNormalMap {
  mat4 matTextureTransform0, matTextureTransform1;
  vec3 vCamDir0;
  float confidence_start;
  vec3 vCamDir1;
  float confidence_power;
};
