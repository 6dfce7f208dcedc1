#include "phong_vertex.glsl"
#include "texture_2d.glsl"

layout(location = 8) in vec2 TEXCOORD0;

layout(location = 3) out vec3 texturePlace;  // u and v times w, and w

void main() {
  writePhongVertex();
#ifdef Projected
  texturePlace = (vec4(POSITION0, 1) * matTextureTransform).xyw;
#else
  texturePlace = vec3(TEXCOORD0, 1);
#endif
}
