// The place of an object's vertex. All programs that draw objects take it from here: the passes of transparent objects
// find each other's pixels by exactly equal depths.

layout(std140, binding = 0) uniform cbClippingPlanes {
  uint uiNumberOfClippingPlanes;
  vec4 clipPlane0, clipPlane1, clipPlane2, clipPlane3;
};

invariant gl_Position;

void setPosition(vec4 clip) {
  gl_Position = clip;
  gl_ClipDistance[0] = dot(clipPlane0, clip);  // a zero plane keeps everything
}
