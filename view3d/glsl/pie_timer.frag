layout(location = 0) in vec2 texCoord;

layout(location = 0) out vec4 target0;

layout(std140, binding = 20) uniform cbPieTimer {
  vec4 colBefore, colAfter;
  float fAngle, fRadius;
  int bUseTexture;
};

uniform sampler2D tex;

void main() {
  vec2 fromCentre = texCoord - 0.5;
  if (length(fromCentre) > fRadius) discard;
  float angle = degrees(atan(fromCentre.y, fromCentre.x)) + 90.0;  // clockwise from the top, above 0 up to 360
  if (angle <= 0.0) angle += 360.0;
  target0 = angle <= fAngle ? colBefore : colAfter;
  if (bUseTexture != 0) target0 *= textureLod(tex, texCoord, 0.0);
}
