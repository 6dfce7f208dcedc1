layout(location = 0) in vec2 texCoord;

layout(location = 0) out vec4 target0;

uniform sampler2D tex_2D;

void main() { target0 = texture(tex_2D, texCoord); }
