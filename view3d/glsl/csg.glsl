layout(std140, binding = 15) uniform cbPhongCSG {
  mat4 matWorldViewProj;
  float fUOffset, fVOffset, fZTolerance, fZShift;
};
