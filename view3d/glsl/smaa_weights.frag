// Follows the edges at a pixel's top and left to their ends, and looks up the areas that the redrawn lines cut off.
// All is written for the edge at the top; for the one at the left, x and y change places.

#include "smaa.glsl"

uniform sampler2D edgesTex2D, areaTex2D, searchTex2D;

// The layouts of the tables, as in passes/SMAATables.h.
const int c_lineBlock = 65, c_diagonalBlock = 33, c_firstDiagonalRow = 4 * c_lineBlock, c_searchPatterns = 16;
const int c_shortestDiagonal = 6;  // unit edges; shorter staircases look better as straight pieces

bool isTransposed;

/// x: the edge across the line, at the left of the pixel that far away; y: the edge along it, at that pixel's top.
bvec2 getEdges(int x, int y) {
  vec2 edges = fetch(edgesTex2D, isTransposed ? ivec2(y, x) : ivec2(x, y)).rg;
  return greaterThan(isTransposed ? edges.yx : edges, vec2(0.5));
}

/// The edges of two pixels of the own row and of the two above them, as the bits of two numbers. The filter weighs
/// the near pixel twice the far one, and the own row four times the other.
ivec2 getFourEdges(int near, int direction) {
  vec2 offset = vec2(float(near) + float(direction) / 3.0, -0.2);
  vec2 edges = textureLod(edgesTex2D, (gl_FragCoord.xy + (isTransposed ? offset.yx : offset)) * metrics.xy, 0).rg;
  return ivec2(round(15.0 * (isTransposed ? edges.yx : edges)));
}

/// Bit 0: an edge crosses the own row at the left of that pixel; bit 1: one crosses the other row.
int getCrossing(int x) { return int(getEdges(x, 0).x) + 2 * int(getEdges(x, -1).x); }

/// How many pixels the line goes on in that direction, until it ends or an edge crosses it.
int searchLine(int direction) {
  int found = 0;
  bool goesOn = direction > 0 || getCrossing(0) == 0;
  while (goesOn) {
    ivec2 edges = getFourEdges(direction * (found + 1), direction);
    ivec2 entry = ivec2(edges.x + (direction > 0 ? c_searchPatterns : 0), edges.y);
    int steps = int(round(255.0 * texelFetch(searchTex2D, entry, 0).r));
    found += steps;
    goesOn = steps == 2 && edges.x == 0 && found < 2 * int(maxSearchSteps);
  }
  return found;
}

/// For the own and the other row: whether the edge that crosses there goes on into the next row, as at a true corner.
vec2 findCorners(int x) { return vec2(getEdges(x, 1).x, getEdges(x, -2).x); }

vec2 getLineAreas() {
  int left = searchLine(-1), right = searchLine(1);
  ivec2 entry = ivec2(getCrossing(-left), getCrossing(right + 1)) * c_lineBlock + ivec2(left, right);
  // Corners keep most of their sharpness. Only the nearer end counts.
  float leftShare = 0.5 + 0.5 * sign(float(right - left));
  vec2 corners = mix(findCorners(right + 1), findCorners(-left), leftShare);
  return texelFetch(areaTex2D, entry, 0).rg * (1.0 - corners * (1.0 - cornerRounding / 100.0));
}

/// Follows a staircase of unit edges, by turns across and along, that goes that way with each pair of them.
/// Gives their number, plus c_diagonalBlock when it ends in a bend: two unit edges that run the same way.
int searchDiagonal(ivec2 way) {
  ivec2 corner = ivec2(max(way.x, 0), 0);  // the top left corner of that pixel
  for (int found = 0; found < 2 * int(maxSearchStepsDiag); ++found) {
    bool across = getEdges(corner.x, corner.y + min(way.y, 0)).x;
    bool along = getEdges(corner.x + min(way.x, 0), corner.y).y;
    bool wantsAcross = found % 2 == 0;
    if (!(wantsAcross ? across : along)) return found + (across || along ? c_diagonalBlock : 0);
    corner += wantsAcross ? ivec2(0, way.y) : ivec2(way.x, 0);
  }
  return 2 * int(maxSearchStepsDiag);
}

/// False when the edge is no part of a staircase that falls (1) or rises (-1) to the right.
bool findDiagonalAreas(int fall, out vec2 areas) {
  ivec2 ends = ivec2(searchDiagonal(ivec2(-1, -fall)), searchDiagonal(ivec2(1, fall)));
  areas = texelFetch(areaTex2D, ends + ivec2(0, c_firstDiagonalRow), 0).rg;
  if (fall < 0) areas = areas.yx;  // the mirror image
  return ends.x % c_diagonalBlock + 1 + ends.y % c_diagonalBlock >= c_shortestDiagonal;
}

vec2 getAreas() {
  if (!getEdges(0, 0).y) return vec2(0);
  vec2 areas;
  int fall = getEdges(1, 0).x || getEdges(0, -1).x ? 1 : -1;
  return findDiagonalAreas(fall, areas) ? areas : getLineAreas();
}

void main() {
  isTransposed = false;
  target0.rg = getAreas();
  isTransposed = true;
  target0.ba = getAreas();
}
