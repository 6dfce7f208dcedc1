// The transparent fragments of each pixel, as linked lists. Needs the block cbTransparencyLinkedLists.

struct SFragment {
  uint next, color;  // the last one of a list has no valid index as its next
  float depth;
};
layout(std430, binding = 0) buffer StartOffsetBuffer { uint startOffsets[]; };
layout(std430, binding = 1) buffer FLBuffer {
  uint fragmentCount;  // also of those that found no room
  SFragment fragments[];
};

uint getPixelIndex() { return uint(gl_FragCoord.y) * uiFrameWidth + uint(gl_FragCoord.x); }
