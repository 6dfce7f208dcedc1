#include "shadow.glsl"
#include "shadow_classic.glsl"

#if defined(Draw)

layout(location = 0) in vec4 inMap;

void main() { writeShadow(inMap.w > 0.0 ? fAlpha * getShadow(inMap.xyz / inMap.w) : 0.0); }

#else

void main() {}  // only the depth counts

#endif
