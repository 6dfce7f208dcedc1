layout(location = 0) out vec4 target0;

uniform sampler2D texCompositing, texDepth;

void main() {
  ivec2 pixel = ivec2(gl_FragCoord.xy);
  target0 = texelFetch(texCompositing, pixel, 0);
  gl_FragDepth = texelFetch(texDepth, pixel, 0).r;
}
