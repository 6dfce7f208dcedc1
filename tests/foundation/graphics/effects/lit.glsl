layout(std140, binding = 7) uniform cbLit {
  mat4 matWorldViewProj;
  vec3 lightDirection;
};
