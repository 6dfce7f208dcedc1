layout(location = 0) in vec4 color;
layout(location = 1) in vec2 texCoord;

layout(location = 0) out vec4 target;

uniform sampler2D tex;

void main() {
  target = color * texture(tex, texCoord);
  if (target.a < 0.5 / 255.0) discard;  // what cannot be seen writes no depth either
}
