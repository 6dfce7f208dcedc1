layout(location = 0) in vec4 POSITION0;

void main() {
  gl_Position = POSITION0;
  gl_ClipDistance[0] = 1.0;
}
