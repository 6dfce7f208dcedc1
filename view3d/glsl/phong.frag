#include "phong_fragment.glsl"

void main() { writeFragment(getPhongColor()); }
