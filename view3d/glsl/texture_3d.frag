#include "phong_fragment.glsl"
#include "texture_3d.glsl"
#include "texture_sampling.glsl"

layout(location = 3) in vec3 texturePlace;

uniform sampler3D tex_3D;

void main() {
  vec4 voxel = withBorder(textureLod(tex_3D, wrap(texturePlace, iAddressU), 0), texturePlace, iAddressU, uiBorderColor);
  writeFragment(getPhongColor(vec4(litColor.rgb * voxel.rgb, 1)));
}
