#include "phong_vertex.glsl"

layout(location = 8) in vec2 TEXCOORD0;
layout(location = 9) in float TEXCOORD1;

layout(location = 3) out vec2 texturePlace;
layout(location = 4) out float occlusion;

void main() {
  writePhongVertex();
  texturePlace = TEXCOORD0;
  occlusion = TEXCOORD1;
}
