#include <tbb/global_control.h>

#include <QCoreApplication>
#include <QFont>
#include <QFontMetricsF>
#include <QGuiApplication>
#include <QPainterPath>
#include <algorithm>
#include <cmath>
#include <map>

#include "foundation/base/Exception.h"
#include "foundation/shapes/AreaTriangulation.h"
#include "foundation/shapes/MeshAlgorithms.h"

namespace Geometry {
CTriangulation Extrude(std::span<const Polygon> polygons, float z0, float z1) {
  if (!(z0 < z1)) throw CbExceptionPreconditionViolation("A solid needs a thickness.");
  std::map<std::array<float, 2>, uint32_t> numbers;
  std::vector<CbVector2f> points;
  std::vector<std::vector<uint32_t>> lines;
  for (const Polygon& polygon : polygons) {
    std::vector<uint32_t>& line = lines.emplace_back();
    for (const CbVector2f& p : polygon) {
      if (!IsFinite(p)) throw CbExceptionPreconditionViolation("A polygon holds a number that is not finite.");
      const auto [place, isNew] = numbers.try_emplace({p.x, p.y}, uint32_t(points.size()));
      if (isNew) points.push_back(p);
      line.push_back(place->second);
    }
  }

  // Bottom and top, then a wall on every edge that only one triangle has.
  const std::vector<CTriangulation::Triangle> area = TriangulateArea(points, DirectBorders(points, lines));
  const uint32_t top = uint32_t(points.size());
  std::vector<CbVector3f> positions;
  for (const CbVector2f& p : points) positions.push_back({p.x, p.y, z0});
  for (const CbVector2f& p : points) positions.push_back({p.x, p.y, z1});
  std::vector<CTriangulation::Triangle> triangles;
  using Edge = std::array<uint32_t, 2>;
  std::map<Edge, int> walls;
  for (const auto& [a, b, c] : area) {
    triangles.push_back({a, c, b});
    triangles.push_back({top + a, top + b, top + c});
    for (const Edge& edge : {Edge{a, b}, Edge{b, c}, Edge{c, a}}) {
      if (edge[0] < edge[1]) {
        ++walls[edge];
      } else {
        --walls[{edge[1], edge[0]}];
      }
    }
  }
  for (const auto& [edge, count] : walls)
    for (int i = 0; i < std::abs(count); ++i) {
      const uint32_t a = edge[count < 0], b = edge[count > 0];
      triangles.push_back({a, b, top + b});
      triangles.push_back({a, top + b, top + a});
    }
  return CTriangulation(std::move(positions), std::move(triangles));
}

/// Texts are made on worker threads, each of which gets a font cache. Left to themselves they end while the process
/// destroys what those caches need, and now and then it crashes on its way out.
static void JoinWorkerThreads() {
  tbb::task_scheduler_handle scheduler{tbb::attach{}};
  tbb::finalize(scheduler, std::nothrow);
}

constexpr int c_pixels = 100;  // of an outline's height: curves are drawn to half a pixel, which is 0.5 %

static QFont MakeOutlineFont(const QString& name) {
  [[maybe_unused]] static const bool c_areWorkersJoined = (qAddPostRoutine(JoinWorkerThreads), true);
  if (!qGuiApp) throw CbExceptionPreconditionViolation("Letters need a QGuiApplication.");
  QFont font(name);
  font.setPixelSize(c_pixels);
  font.setHintingPreference(QFont::PreferNoHinting);
  return font;
}

QString ShortenText(const QString& text, const QString& font, float height, float width) {
  return QFontMetricsF(MakeOutlineFont(font)).elidedText(text, Qt::ElideLeft, width / height * c_pixels);
}

SText MakeText(const QString& text, const QString& font, float height, float depth) {
  QPainterPath path;
  path.setFillRule(Qt::WindingFill);
  path.addText(0, 0, MakeOutlineFont(font), text);

  // The painter's y points down, as the program's points towards the operator: upper edges already lie towards -y.
  std::vector<Polygon> polygons;
  const float scale = height / c_pixels;
  for (const QPolygonF& outline : path.simplified().toSubpathPolygons()) {
    Polygon polygon;
    for (const QPointF& p : outline) {
      const CbVector2f point{float(p.x()) * scale, float(p.y()) * scale};
      if (polygon.empty() || polygon.back() != point) polygon.push_back(point);
    }
    while (polygon.size() > 1 && polygon.back() == polygon.front()) polygon.pop_back();
    if (polygon.size() > 2) polygons.push_back(std::move(polygon));
  }
  SText result;
  if (polygons.empty()) return result;
  result.mesh = Extrude(polygons, 0, depth);
  const KvBoundingBox3D box = ComputeBoundingBox(result.mesh);
  result.width = box.GetWidth();
  result.height = box.GetHeight();
  return result;
}

}  // namespace Geometry
