#include "foundation/shapes/DerivedMesh.h"

namespace Geometry {
namespace {

template <class T>
T Interpolate(const T& a, const T& b, float t) {
  if constexpr (std::is_same_v<T, float> || IsCbVector<T>)
    return a + (b - a) * t;
  else if constexpr (std::is_same_v<T, KvColorRGBA>)
    return KvColorRGBA::InterpolateRGB(a, b, t);
  else
    return t < 0.5f ? a : b;
}

}  // namespace

CTriangulation DeriveMesh(const CTriangulation& source, std::vector<CbVector3f> positions,
                          std::vector<CTriangulation::Triangle> triangles, std::span<const SVertexOrigin> vertexOrigins,
                          std::span<const uint32_t> triangleOrigins) {
  CTriangulation result(std::move(positions), std::move(triangles));
  for (const CTriangulation::CAttribute& attribute : source.GetAttributes()) {
    CTriangulation::CAttribute derived{attribute.domain, attribute.name, attribute.stored, attribute.isNormal, {}};
    derived.column = std::visit(
        [&](const auto& column) -> CTriangulation::Column {
          std::remove_cvref_t<decltype(column)> values{{}, column.initial};
          if (attribute.domain == EDomain::Vertex)
            for (const auto& [a, b, t] : vertexOrigins)
              values.values.push_back(t == 0 ? column.values[a] : Interpolate(column.values[a], column.values[b], t));
          else
            for (uint32_t t : triangleOrigins) values.values.push_back(t == c_none ? column.initial : column.values[t]);
          return values;
        },
        attribute.column);
    result.SetAttribute(std::move(derived));
  }
  return result;
}

}  // namespace Geometry
