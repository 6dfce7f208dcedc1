#include "tests/support/RayCheck.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace RayCheck {

namespace {

constexpr uint32_t c_trianglesPerPatch = 16;
constexpr float c_patchMargin = 1.01f;     // against rounding
constexpr int c_edgeContrast = 12;         // of 255, between neighbouring pixels
constexpr float c_sameDistance = 2e-6f;    // as a part of the distance
constexpr double c_triangleMargin = 1e-7;  // of its sides, so that no ray slips between two triangles

struct SAxes {
  CbVector3f right, up, forward;
};

SAxes GetAxes(const SView& view) {
  const CbVector3f forward = Normalize(view.lookAt - view.eye);
  const CbVector3f right = Normalize(Cross(view.up, forward));  // left-handed
  return {right, Cross(forward, right), forward};
}

/// In perspective: at the distance 1.
float GetPixelSize(const SView& view) {
  return view.fov == 0 ? view.unitsPerPixel : 2 * std::tan(view.fov / 2) / static_cast<float>(view.size.height());
}

double GetDeterminant(const CbVector3f& a, const CbVector3f& b, const CbVector3f& c) {
  const auto minor = [&](int i, int j) { return double{b[i]} * c[j] - double{b[j]} * c[i]; };
  return a.x * minor(1, 2) + a.y * minor(2, 0) + a.z * minor(0, 1);
}

/// Solves origin + distance direction = p0 + u (p1 - p0) + v (p2 - p0) by Cramer's rule.
std::optional<SHit> Intersect(const SRay& ray, const std::array<CbVector3f, 3>& corners) {
  const CbVector3f a = corners[1] - corners[0], b = corners[2] - corners[0], offset = ray.origin - corners[0];
  const double determinant = GetDeterminant(a, b, -ray.direction);
  if (determinant == 0) return {};
  const double u = GetDeterminant(offset, b, -ray.direction) / determinant;
  const double v = GetDeterminant(a, offset, -ray.direction) / determinant;
  if (u < -c_triangleMargin || v < -c_triangleMargin || u + v > 1 + c_triangleMargin) return {};
  const auto distance = static_cast<float>(GetDeterminant(a, b, offset) / determinant);
  if (distance <= 0) return {};
  return SHit{.u = static_cast<float>(u),
              .v = static_cast<float>(v),
              .distance = distance,
              .point = ray.origin + ray.direction * distance,
              .normal = Normalize(Cross(a, b)),
              .isFrontFace = determinant > 0};
}

std::array<int, 3> GetChannels(const QImage& picture, int x, int y) {
  const QRgb pixel = picture.pixel(std::clamp(x, 0, picture.width() - 1), std::clamp(y, 0, picture.height() - 1));
  return {qRed(pixel), qGreen(pixel), qBlue(pixel)};
}

bool MatchesAt(const QImage& picture, const QImage& expected, int x, int y, int step) {
  const std::array<int, 3> seen = GetChannels(picture, x, y), wanted = GetChannels(expected, x, y);
  std::array<int, 3> low = wanted, high = wanted;
  bool isBesideEdge = false;
  for (int neighbour = 0; neighbour < 9; ++neighbour) {
    const std::array<int, 3> other = GetChannels(expected, x + neighbour % 3 - 1, y + neighbour / 3 - 1);
    for (size_t i = 0; i < 3; ++i) {
      low[i] = std::min(low[i], other[i]);
      high[i] = std::max(high[i], other[i]);
      isBesideEdge |= std::abs(other[i] - wanted[i]) > c_edgeContrast;
    }
  }
  if (!isBesideEdge) low = high = wanted;
  for (size_t i = 0; i < 3; ++i) {
    if (seen[i] < low[i] - step || seen[i] > high[i] + step) return false;
  }
  return true;
}

}  // namespace

SRay SView::GetRay(QPointF pixel) const {
  const SAxes axes = GetAxes(*this);
  const auto x = static_cast<float>(pixel.x() - size.width() / 2.0);
  const auto y = static_cast<float>(size.height() / 2.0 - pixel.y());
  const CbVector3f offset = (axes.right * x + axes.up * y) * GetPixelSize(*this);
  return fov == 0 ? SRay{eye + offset, axes.forward} : SRay{eye, Normalize(axes.forward + offset)};
}

QPointF SView::Project(const CbVector3f& point) const {
  const SAxes axes = GetAxes(*this);
  const CbVector3f offset = point - eye;
  const float pixelSize = GetPixelSize(*this) * (fov == 0 ? 1 : Dot(offset, axes.forward));
  return {size.width() / 2.0 + Dot(offset, axes.right) / pixelSize,
          size.height() / 2.0 - Dot(offset, axes.up) / pixelSize};
}

KvColorRGBA Blend(std::span<const SHit> hits, KvColorRGBA background) {
  std::array<float, 4> color = background.GetFloats();
  for (auto hit = hits.rbegin(); hit != hits.rend(); ++hit) {
    const std::array<float, 4> over = hit->color.GetFloats();
    for (size_t i = 0; i < 3; ++i) color[i] = std::lerp(color[i], over[i], over[3]);
  }
  return KvColorRGBA::ConvertToUInt32(color[0], color[1], color[2], 1);
}

void CWorld::Add(const Geometry::CTriangulation& mesh, const CbMatrix4Rf& placement, KvColorRGBA color) {
  const auto place = [&](uint32_t vertex) { return placement.TransformPoint(mesh.GetPositions()[vertex]); };
  for (uint32_t i = 0; i < mesh.GetTriangleCount(); ++i) {
    const auto& [a, b, c] = mesh.GetTriangles()[i];
    if (i % c_trianglesPerPatch == 0) {
      patches_.push_back({.body = bodyCount_, .firstTriangle = i, .color = color, .centre = place(a), .radius = 0});
    }
    SPatch& patch = patches_.back();
    patch.triangles.push_back({place(a), place(b), place(c)});
    for (const CbVector3f& corner : patch.triangles.back()) {
      patch.radius = std::max(patch.radius, (corner - patch.centre).Length() * c_patchMargin);
    }
  }
  ++bodyCount_;
}

std::vector<SHit> CWorld::Cast(const SRay& ray) const {
  std::vector<SHit> hits;
  for (const SPatch& patch : patches_) {
    if (Cross(patch.centre - ray.origin, ray.direction).SquaredLength() > patch.radius * patch.radius) continue;
    for (uint32_t i = 0; i < patch.triangles.size(); ++i) {
      std::optional<SHit> hit = Intersect(ray, patch.triangles[i]);
      if (!hit) continue;
      hit->body = patch.body;
      hit->triangle = patch.firstTriangle + i;
      hit->color = patch.color;
      const bool isKnown = std::ranges::any_of(hits, [&](const SHit& other) {
        return other.body == hit->body && other.isFrontFace == hit->isFrontFace &&
               std::abs(other.distance - hit->distance) <= c_sameDistance * hit->distance;
      });
      if (!isKnown) hits.push_back(*hit);
    }
  }
  std::ranges::stable_sort(hits, {}, &SHit::distance);
  return hits;
}

QImage CWorld::Paint(const SView& view, const Shading& shading) const {
  QImage picture(view.size, QImage::Format_ARGB32);
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x) {
      const SRay ray = view.GetRay({x + 0.5, y + 0.5});
      const std::vector<SHit> hits = Cast(ray);
      picture.setPixel(x, y, (shading ? shading(ray, hits) : Blend(hits)).value);
    }
  }
  return picture;
}

testing::AssertionResult Matches(const QImage& picture, const QImage& expected, const STolerance& tolerance) {
  if (picture.isNull() || picture.size() != expected.size()) return testing::AssertionFailure() << "the sizes differ";
  std::vector<QPoint> wrong;
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x) {
      if (!MatchesAt(picture, expected, x, y, tolerance.step)) wrong.emplace_back(x, y);
    }
  }
  if (static_cast<double>(wrong.size()) <= tolerance.differing * picture.width() * picture.height()) {
    return testing::AssertionSuccess();
  }
  const QString name = QString(testing::UnitTest::GetInstance()->current_test_info()->name()).replace('/', '_');
  picture.save(name + ".failed.png");
  expected.save(name + ".expected.failed.png");
  const QPoint first = wrong.front();
  return testing::AssertionFailure() << wrong.size() << " pixels differ; at (" << first.x() << ", " << first.y()
                                     << ") is " << picture.pixelColor(first).name().toStdString() << " instead of "
                                     << expected.pixelColor(first).name().toStdString() << "; see "
                                     << name.toStdString() << ".failed.png";
}

}  // namespace RayCheck
