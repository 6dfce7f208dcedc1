#include "phong_fragment.glsl"

layout(location = 3) in vec2 texturePlace;

uniform sampler2D tex;

void main() { writeFragment(getPhongColor(vec4(litColor.rgb * textureLod(tex, texturePlace, 0).rgb, 1))); }
