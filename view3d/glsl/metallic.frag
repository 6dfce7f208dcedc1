#include "phong_fragment.glsl"

layout(std140, binding = 14) uniform cbMetal {
  float fSpecularGamma, fSpecularIntensity, fSpecularSatination, fSpecularContrast, fSpecularIntensityBackface;
};

/// The highlight's strength, from t = 0 far from its middle to t = 1 there: a Catmull-Rom segment.
float getHighlightCurve(float t) {
  float intensity = fSpecularIntensity;
  float width = 0.5 * intensity + fSpecularSatination;
  float k = fSpecularContrast * (0.5 * intensity + 0.5) - 0.5;
  vec4 points = vec4(-6.65 * width + 8.0 * k, -0.2 * intensity * k, intensity, 5.0 * k + 5.32 * width + 8.0 * intensity);
  float a = dot(points, vec4(-0.5, 1.5, -1.5, 0.5));
  float b = dot(points, vec4(1, -2.5, 2, -0.5));
  float c = 0.5 * (points[2] - points[0]);
  float f = ((a * t + b) * t + c) * t + points[1];
  return sign(f) * pow(max(abs(f), 1e-20), fSpecularGamma);
}

float getMetalHighlight() {
  vec3 inwards = getUnit(gl_FrontFacing ? -worldNormal : worldNormal);
  vec3 middle = -lights[0].direction - getUnit(viewPosition);
  float along = dot(middle, inwards);
  // It fades where the light shines straight at the eye and the middle has no direction.
  float t = along * along / max(dot(middle, middle), 1e-20) * smoothstep(0.0, 0.25, length(middle));
  if (t <= 0.0) return 0.0;
  float back = fSpecularIntensityBackface;
  float towardsLight = (back - dot(inwards, lights[0].direction)) / (0.25 * (1.0 - back) + back);
  return getHighlightCurve(t) * smoothstep(0.0, 1.0, towardsLight);
}

void main() { writeFragment(addHighlight(litColor, getMetalHighlight() * materialSpecular * materialSpecular)); }
