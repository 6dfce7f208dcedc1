layout(location = 0) out vec4 target0;

void main() { target0 = vec4(gl_FragCoord.z, 0, 0, 1); }
