layout(location = 0) in vec4 color;
layout(location = 1) in vec2 texCoord;

layout(location = 0) out vec4 target;

uniform sampler2D tex;

void main() {
#ifdef Textured
  target = color * texture(tex, texCoord);
#else
  target = color;
#endif
#if PASS == 1
  target = vec4(1) - target;
#endif
}
