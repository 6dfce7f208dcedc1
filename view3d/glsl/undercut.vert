#include "phong_vertex.glsl"

layout(location = 8) in float TEXCOORD0;

layout(location = 3) out float undercut;

void main() {
  writePhongVertex();
  undercut = TEXCOORD0;
}
