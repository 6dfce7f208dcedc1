layout(location = 0) out vec4 target0;

layout(std140, binding = 19) uniform cbIntersectionLine {
  vec4 colDiffuse;
  vec2 offsets;  // the size of a texel
};

uniform sampler2D texInside;

float at(float x, float y) { return textureLod(texInside, (gl_FragCoord.xy + vec2(x, y)) * offsets, 0).r; }

void main() {
  // The Sobel operator.
  float falling = at(1, 1) - at(-1, -1), rising = at(1, -1) - at(-1, 1);
  vec2 slope = vec2(falling + rising + 2.0 * (at(1, 0) - at(-1, 0)), falling - rising + 2.0 * (at(0, 1) - at(0, -1)));
  if (dot(slope, slope) < 0.0001) discard;
  target0 = colDiffuse;
}
