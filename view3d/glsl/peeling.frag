layout(location = 0) out vec4 target0;

uniform sampler2D texColor;

void main() { target0 = texelFetch(texColor, ivec2(gl_FragCoord.xy), 0); }  // layers are as large as the picture
