layout(location = 0) in vec4 color;
layout(location = 1) in vec2 texCoord;

layout(location = 0) out vec4 target0;

uniform sampler2D tex;

void main() {
#if defined(DepthTexture)
  target0 = vec4(1);
  gl_FragDepth = texelFetch(tex, ivec2(texCoord * textureSize(tex, 0)), 0).r;  // never between two depths
#elif defined(ColorTexture)
  target0 = color * texture(tex, texCoord);
#else
  target0 = color;
#endif
}
