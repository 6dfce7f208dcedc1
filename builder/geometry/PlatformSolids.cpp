#include "builder/geometry/PlatformSolids.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>

#include "builder/geometry/Loft.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/Primitive.h"

namespace Geometry {
namespace {

constexpr float c_labelMargin = 0.5f;      // around the letters
constexpr float c_smallestLetters = 1.2f;  // font size in mm: their strokes are 0.1 mm wide, which printers just hold
constexpr float c_columnClearance = 0.5f;  // between a column and a model
constexpr float c_crownThickness = 1;      // of an arch in its middle
constexpr float c_endless = std::numeric_limits<float>::infinity();
constexpr int c_archSteps = 16;

CTriangulation MakeBox(const CbVector3f& min, const CbVector3f& max) {
  CTriangulation box = MakePrimitive(EPrimitiveType::Cube);
  Transform(box, CbMatrix4Rf::CreateScaling(max - min) * CbMatrix4Rf::CreateTranslation((min + max) / 2));
  return box;
}

/// The largest upright rectangle with the build area's proportions that lies inside it.
KvBoundingBox3D GetInnerBox(const SBuildVolume& volume) {
  const float part = volume.contour == EContour::Ellipse ? std::numbers::sqrt2_v<float> / 2 : 1;
  const CbVector3f centre = volume.GetCentre(), half{centre.x * part, centre.y * part, 1e4f};
  return {{centre.x - half.x, centre.y - half.y, -half.z}, {centre.x + half.x, centre.y + half.y, half.z}};
}

/// From the label's place on a whole baseplate to the front right corner of a smaller one, within the build area.
CbVector3f GetLabelShift(const KvBoundingBox3D& label, const KvBoundingBox3D& plate, const SBuildVolume& volume) {
  const CbVector3f wanted = plate.GetMax() - label.GetMax(), farthest = GetInnerBox(volume).GetMin() - label.GetMin();
  return {std::min(0.0f, std::max(wanted.x, farthest.x)), std::min(0.0f, std::max(wanted.y, farthest.y)), 0};
}

/// The Akl-Toussaint heuristic: drops the points inside the octagon of the outermost ones, so that few are left to
/// sort.
void DropInnerPoints(std::vector<CbVector2f>& points) {
  if (points.size() < 100) return;
  std::array<CbVector2f, 8> corners;
  for (size_t i = 0; i < corners.size(); ++i) {
    const float angle = c_pi * float(i) / 4;
    const CbVector2f direction{std::cos(angle), std::sin(angle)};
    corners[i] = *std::ranges::max_element(points, {}, [&](CbVector2f p) { return Dot(p, direction); });
  }
  std::erase_if(points, [&](CbVector2f p) {
    for (size_t i = 0; i < corners.size(); ++i) {
      const CbVector2f way = corners[(i + 1) % corners.size()] - corners[i];
      if (way != CbVector2f{} && Cross(way, p - corners[i]) <= 0) return false;
    }
    return true;
  });
}

/// Cuts off what lies beside the build area; an ellipse by straight cuts all around.
void CutToArea(CTriangulation& mesh, const SBuildVolume& volume) {
  constexpr float c_far = 1e4f;
  const CbVector3f centre = volume.GetCentre();
  const KvBoundingBox3D box = ComputeBoundingBox(mesh), area{{0, 0, -c_far}, {volume.width, volume.depth, c_far}};
  if (!area.IsInside(box.GetMin()) || !area.IsInside(box.GetMax())) CutToBox(mesh, area);
  constexpr int c_cuts = 36;
  for (int i = 0; volume.contour == EContour::Ellipse && i < c_cuts; ++i) {
    const float angle = 2 * c_pi * float(i) / c_cuts;
    const CbVector2f normal{std::cos(angle) / centre.x, std::sin(angle) / centre.y};
    const CbMatrix4Rf turn = CbMatrix4Rf::CreateTranslation({-centre.x, -centre.y, 0}) *
                             CbMatrix4Rf::CreateRotation({0, 0, 1}, -std::atan2(normal.y, normal.x));
    Transform(mesh, turn);
    CutToBox(mesh, {{-c_far, -c_far, -c_far}, {std::cos(c_pi / c_cuts) / normal.Length(), c_far, c_far}});
    Transform(mesh, turn.GetInverse());
  }
}

/// A cut through a grid leaves crumbs in the corners, which would float in the resin.
void DropCrumbs(CTriangulation& plate) {
  constexpr float c_crumb = 10;  // mm across, at most
  const std::vector<uint32_t> components = FindComponents(plate);
  const std::vector<KvBoundingBox3D> boxes = ComputeComponentBoxes(plate, components);
  const KvBoundingBox3D whole = ComputeBoundingBox(plate);
  const float smallest = std::min(c_crumb, std::max(whole.GetWidth(), whole.GetHeight()) / 4);
  std::vector<bool> isCrumb;
  for (uint32_t component : components)
    isCrumb.push_back(std::max(boxes[component].GetWidth(), boxes[component].GetHeight()) < smallest);
  plate.RemoveTriangles(isCrumb);
}

/// The nearest place at which a column is wholly above the build area.
CbVector2f KeepInside(CbVector2f p, float radius, const SBuildVolume& volume) {
  const CbVector2f centre{volume.width / 2, volume.depth / 2};
  if (volume.contour == EContour::Rectangle)
    return {std::max(radius, std::min(p.x, volume.width - radius)),
            std::max(radius, std::min(p.y, volume.depth - radius))};
  const auto isInside = [&] {
    constexpr int c_points = 64;
    for (int i = 0; i < c_points; ++i) {
      const float angle = 2 * c_pi * float(i) / c_points;
      if (!volume.IsAboveArea(p.x + radius * std::cos(angle), p.y + radius * std::sin(angle))) return false;
    }
    return true;
  };
  for (int i = 0; i < 200 && !isInside(); ++i) p = centre + (p - centre) * 0.99f;
  return p;
}

/// At the wanted place if that is free, else at the nearest free one. Nesting may leave less than the full clearance:
/// then the place with the most room is taken.
SColumns::SColumn PlaceColumn(CbVector2f wanted, float thickness, float farthest, const SBuildVolume& volume,
                              std::span<const CShadow> standing) {
  const float radius = thickness / 2;
  const auto getGap = [&](CbVector2f p) {
    float gap = c_columnClearance;
    for (size_t i = 0; i < standing.size() && gap > 0; ++i) gap = standing[i].GetGap(p, radius, gap);
    return gap;
  };
  wanted = KeepInside(wanted, radius, volume);
  CbVector2f best = wanted;
  float widest = getGap(wanted);
  if (widest > c_columnClearance / 2) return {wanted, thickness};
  for (float r = 0.5f; r <= farthest; r += 0.5f) {
    const int directions = 8 + 4 * int(r);
    for (int k = 0; k < directions; ++k) {
      const float angle = 2 * c_pi * float(k) / float(directions);
      const CbVector2f p = KeepInside(wanted + CbVector2f{std::cos(angle), std::sin(angle)} * r, radius, volume);
      const float gap = getGap(p);
      if (gap >= c_columnClearance) return {p, thickness};
      if (gap > std::max(widest, c_columnClearance / 2)) widest = gap, best = p;
    }
  }
  return {best, thickness, widest == 0};
}

/// The cross-section of a bar between two columns, at that part of the way from a to b.
std::vector<CbVector3f> MakeSection(const SColumns::SColumn& a, const SColumns::SColumn& b, float part, float low,
                                    float high) {
  const CbVector2f way = b.middle - a.middle, p = a.middle + way * part;
  const CbVector2f side = CbVector2f{-way.y, way.x}.GetNormalized() * (std::min(a.thickness, b.thickness) / 4);
  const CbVector2f left = p + side, right = p - side;
  return {{right.x, right.y, low}, {left.x, left.y, low}, {left.x, left.y, high}, {right.x, right.y, high}};
}

}  // namespace

std::vector<CbVector2f> ComputeOutline(std::span<const CbVector3f> positions, const CbMatrix4Rf& pose) {
  std::vector<CbVector2f> points;
  points.reserve(positions.size());
  for (const CbVector3f& position : positions) {
    const CbVector3f p = pose.TransformPoint(position);
    points.push_back({p.x, p.y});
  }
  DropInnerPoints(points);
  std::ranges::sort(points, [](CbVector2f a, CbVector2f b) { return a.x < b.x || (a.x == b.x && a.y < b.y); });
  std::vector<CbVector2f> hull;
  for (int side = 0; side < 2; ++side) {  // monotone chain: the lower half, then the upper one
    const size_t start = hull.size();
    for (const CbVector2f& p : points) {
      while (hull.size() >= start + 2 && Cross(hull.back() - hull[hull.size() - 2], p - hull.back()) <= 0)
        hull.pop_back();
      hull.push_back(p);
    }
    if (!hull.empty()) hull.pop_back();
    std::ranges::reverse(points);
  }
  return hull;
}

CTriangulation MakeVolume(const SBuildVolume& volume) {
  if (volume.contour == EContour::Rectangle) return MakeBox({}, {volume.width, volume.depth, volume.height});
  CTriangulation cylinder = MakePrimitive(EPrimitiveType::Cylinder, {.tessellation = 4});
  Transform(cylinder, CbMatrix4Rf::CreateTranslation({0.5f, 0.5f, 0}) *
                          CbMatrix4Rf::CreateScaling({volume.width, volume.depth, volume.height}));
  return cylinder;
}

CTriangulation MakeBaseplate(const SBuildVolume& volume, float thickness) {
  SBuildVolume plate = volume;
  plate.height = thickness;
  return MakeVolume(plate);
}

CTriangulation FitBaseplate(const CTriangulation& file, const SBuildVolume& volume, float thickness) {
  CTriangulation plate = file;
  const KvBoundingBox3D box = ComputeBoundingBox(plate);
  if (!(box.GetDepth() > 0)) return {};
  const CbVector3f middle = box.GetCenter(), centre = volume.GetCentre();
  Transform(plate, CbMatrix4Rf::CreateTranslation({-middle.x, -middle.y, -box.GetMin().z}) *
                       CbMatrix4Rf::CreateScaling({1, 1, thickness / box.GetDepth()}) *
                       CbMatrix4Rf::CreateTranslation({centre.x, centre.y, 0}));
  const bool isOnePiece = std::ranges::max(FindComponents(plate)) == 0;
  CutToArea(plate, volume);
  if (isOnePiece && !plate.IsEmpty()) DropCrumbs(plate);
  return plate;
}

CTriangulation CropBaseplate(const CTriangulation& baseplate, const KvBoundingBox3D& models, float margin,
                             const KvBoundingBox3D& label, const SBuildVolume& volume) {
  constexpr float c_far = 100;  // mm up and down
  const CbVector3f border{margin, margin, 0}, min = models.GetMin() - border, max = models.GetMax() + border;
  KvBoundingBox3D kept{{min.x, min.y, -c_far}, {max.x, max.y, c_far}};
  if (label.IsValid()) {
    const bool hasRoomInFront = max.y <= label.GetMin().y;
    kept.Extend(max + (hasRoomInFront ? CbVector3f{0, label.GetHeight(), 0} : CbVector3f{label.GetWidth(), 0, 0}));
    kept.Extend(label.Transform(CbMatrix4Rf::CreateTranslation(GetLabelShift(label, kept, volume))));
  }
  CTriangulation cropped = baseplate;
  if (!cropped.IsEmpty()) CutToBox(cropped, kept);
  return cropped;
}

CTriangulation MakeLabel(const QString& text, float fontSize, const SBuildVolume& volume, float baseplateThickness) {
  const char* const font = "Arial";
  const KvBoundingBox3D area = GetInnerBox(volume);
  const float room = area.GetWidth() - 2 * c_labelMargin;
  // Its end often holds the number.
  const QString printed = ShortenText(text, font, std::min(fontSize, c_smallestLetters), room);
  SText letters = MakeText(printed, font, fontSize, c_labelHeight + c_joint);
  if (letters.mesh.IsEmpty()) return {};
  const float scale = std::min(1.0f, room / letters.width);
  Transform(letters.mesh, CbMatrix4Rf::CreateScaling({scale, scale, 1}));
  const KvBoundingBox3D box = ComputeBoundingBox(letters.mesh);
  // At the right end, since plates fill up from the left.
  const CbVector3f shift{area.GetMax().x - c_labelMargin - box.GetMax().x,
                         area.GetMax().y - c_labelMargin - box.GetMax().y, baseplateThickness - c_joint};
  Transform(letters.mesh, CbMatrix4Rf::CreateTranslation(shift));
  const CbVector3f margin{c_labelMargin, c_labelMargin, 0}, min = box.GetMin() + shift - margin,
                                                            max = box.GetMax() + shift + margin;
  CTriangulation label = MakeBox({min.x, min.y, 0}, {max.x, max.y, baseplateThickness});
  std::ranges::fill(label.GetOrCreate(Attributes::TriangleType), c_plateOfLabel);
  Append(label, letters.mesh);
  return label;
}

void MoveLabelOntoPlate(CTriangulation& label, const KvBoundingBox3D& plate, const SBuildVolume& volume) {
  Transform(label, CbMatrix4Rf::CreateTranslation(GetLabelShift(ComputeBoundingBox(label), plate, volume)));
}

CTriangulation PlaceReferenceBlock(const CTriangulation& file, const SBuildVolume& volume, CbVector3f offset,
                                   CbVector3f scale) {
  CTriangulation block = file;
  Transform(block, CbMatrix4Rf::CreateScaling(scale));
  const KvBoundingBox3D box = ComputeBoundingBox(block), area = GetInnerBox(volume);
  const CbVector3f middle = box.GetCenter(), centre = volume.GetCentre();
  const float freeX = std::max(0.0f, (area.GetWidth() - box.GetWidth()) / 2),
              freeY = std::max(0.0f, (area.GetHeight() - box.GetHeight()) / 2);
  Transform(block, CbMatrix4Rf::CreateTranslation({centre.x - middle.x + std::clamp(offset.x, -freeX, freeX),
                                                   centre.y - middle.y - std::clamp(offset.y, -freeY, freeY),
                                                   offset.z - box.GetMin().z}));
  if (offset.z < 0) CutToBox(block, {{-c_endless, -c_endless, 0}, {c_endless, c_endless, c_endless}});
  if (box.GetWidth() > area.GetWidth() || box.GetHeight() > area.GetHeight()) CutToArea(block, volume);
  return block;
}

SColumns PlaceColumns(const SColumnOptions& options, const SBuildVolume& volume, std::span<const CShadow> standing) {
  const int width = std::max(options.countAlongWidth, 2), depth = std::max(options.countAlongDepth, 2);
  const CbVector2f step{volume.width / float(width - 1), volume.depth / float(depth - 1)};
  SColumns result;
  const auto add = [&](float column, float row, float thickness) {
    result.columns.push_back(
        PlaceColumn({column * step.x, row * step.y}, thickness, std::min(step.x, step.y) / 4, volume, standing));
  };
  const auto at = [&](int column, int row) { return size_t(row * width + column); };
  for (int row = 0; row < depth; ++row)
    for (int column = 0; column < width; ++column) {
      const bool isCorner = (row == 0 || row == depth - 1) && (column == 0 || column == width - 1);
      add(float(column), float(row), isCorner ? options.cornerThickness : options.thickness);
      if (column > 0) result.arches.emplace_back(at(column - 1, row), at(column, row));
      if (row > 0) result.arches.emplace_back(at(column, row - 1), at(column, row));
    }
  if (!options.addColumnsInBetween) return result;
  for (int row = 1; row < depth; ++row)
    for (int column = 1; column < width; ++column) {
      add(float(column) - 0.5f, float(row) - 0.5f, options.thickness);
      const size_t middle = result.columns.size() - 1;
      for (size_t corner : {at(column - 1, row - 1), at(column, row - 1), at(column - 1, row), at(column, row)})
        result.arches.emplace_back(corner, middle);
    }
  return result;
}

CTriangulation MakeColumnShafts(const SColumns& columns, float top) {
  CTriangulation shafts;
  const CTriangulation cylinder = MakePrimitive(EPrimitiveType::Cylinder, {.tessellation = 1});
  for (const auto& [middle, thickness, isBlocked] : columns.columns) {
    CTriangulation shaft = cylinder;
    Transform(shaft, CbMatrix4Rf::CreateScaling({thickness, thickness, top + c_joint}) *
                         CbMatrix4Rf::CreateTranslation({middle.x, middle.y, 0}));
    Append(shafts, shaft);
  }
  return shafts;
}

CTriangulation MakeColumnTies(const SColumns& columns, float baseplateThickness, float archHeight) {
  const float low = baseplateThickness > 0 ? 0 : -std::min(c_crownThickness, archHeight);
  const float high = baseplateThickness > 0 ? baseplateThickness : c_joint;
  CTriangulation ties;
  for (const auto& [from, to] : columns.arches) {
    const auto &a = columns.columns[from], &b = columns.columns[to];
    Append(ties, MakeLoft(std::vector{MakeSection(a, b, 0, low, high), MakeSection(a, b, 1, low, high)}));
  }
  return ties;
}

CTriangulation MakeColumnArches(const SColumns& columns, float archHeight, float top) {
  const float crown = std::min(c_crownThickness, archHeight);
  CTriangulation arches;
  for (const auto& [from, to] : columns.arches) {
    const auto &a = columns.columns[from], &b = columns.columns[to];
    // Half an ellipse from column to column: steep where it begins, so that each printed layer rests on the one before.
    std::vector<std::vector<CbVector3f>> rings;
    for (int i = 0; i <= c_archSteps; ++i) {
      const float turn = c_pi * float(i) / c_archSteps, t = (1 - std::cos(turn)) / 2;
      const float bottom = top - crown - (archHeight - crown) * (1 - std::sin(turn));
      rings.push_back(MakeSection(a, b, t, std::max(bottom, 0.0f), top + c_joint));
    }
    Append(arches, MakeLoft(rings));
  }
  return arches;
}

}  // namespace Geometry
