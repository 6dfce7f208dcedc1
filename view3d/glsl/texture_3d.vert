#include "phong_vertex.glsl"
#include "texture_3d.glsl"

layout(location = 3) out vec3 texturePlace;

void main() {
  writePhongVertex();
  texturePlace = (vec4(POSITION0, 1) * matWorld * matTextureTransform).xyz;
}
