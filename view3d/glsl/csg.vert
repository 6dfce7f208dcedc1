#include "csg.glsl"
#include "position.glsl"

layout(location = 0) in vec3 POSITION0;

void main() { setPosition(vec4(POSITION0, 1) * matWorldViewProj); }
