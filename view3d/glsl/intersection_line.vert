layout(location = 0) in vec4 POSITION0;

void main() {
  gl_Position = vec4(POSITION0.xy, 0, 1);  // in front of everything
  gl_ClipDistance[0] = 1.0;
}
