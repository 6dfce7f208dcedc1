#include "texture_2d_fragment.glsl"

layout(location = 3) in vec3 texturePlace;

void main() { writeFragment(getTexturedColor(texturePlace.xy / texturePlace.z)); }
