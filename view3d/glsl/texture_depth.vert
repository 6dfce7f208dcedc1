layout(location = 0) in vec3 POSITION0;

layout(std140, binding = 12) uniform cbTextureDepth { mat4 matWorldViewProj; };

void main() {
  gl_Position = vec4(POSITION0, 1) * matWorldViewProj;
  gl_ClipDistance[0] = 1.0;
}
