#pragma once

#include <array>
#include <cmath>
#include <map>
#include <numbers>
#include <vector>

#include "foundation/modelfiles/ModelFiles.h"
#include "foundation/shapes/MeshAlgorithms.h"

/// Ear models in any number and size, made from the installed examples: always the same for the same arguments.
namespace LargeModels {

/// Cuts every edge into that many parts, so each triangle becomes parts * parts.
inline Geometry::CTriangulation Subdivide(const Geometry::CTriangulation& mesh, uint32_t parts) {
  std::vector<CbVector3f> positions(mesh.GetPositions().begin(), mesh.GetPositions().end());
  std::vector<Geometry::CTriangulation::Triangle> triangles;
  std::map<std::array<uint32_t, 2>, uint32_t> firstOnEdge;  // from the smaller corner to the larger one
  const auto addBetween = [&](CbVector3f a, CbVector3f b, uint32_t count) {
    for (uint32_t i = 1; i < count; ++i) positions.push_back(a + (b - a) * (float(i) / float(count)));
  };
  const auto onEdge = [&](uint32_t a, uint32_t b, uint32_t i) {
    if (i == 0 || i == parts) return i == 0 ? a : b;
    const auto [place, isNew] = firstOnEdge.try_emplace({std::min(a, b), std::max(a, b)}, uint32_t(positions.size()));
    if (isNew) addBetween(positions[std::min(a, b)], positions[std::max(a, b)], parts);
    return place->second + (a < b ? i : parts - i) - 1;
  };
  for (const auto& [a, b, c] : mesh.GetTriangles()) {
    std::vector<uint32_t> row, above;  // from the edge a-c to the edge b-c, the lowest one from a to b
    for (uint32_t i = 0; i <= parts; ++i) row.push_back(onEdge(a, b, i));
    for (uint32_t height = 1; height <= parts; ++height, row.swap(above)) {
      const uint32_t left = onEdge(a, c, height), right = onEdge(b, c, height), steps = parts - height;
      above = {left};
      for (uint32_t i = 1; i < steps; ++i) above.push_back(uint32_t(positions.size()) + i - 1);
      addBetween(positions[left], positions[right], steps);
      if (steps > 0) above.push_back(right);
      for (uint32_t i = 0; i + 1 < row.size(); ++i) {
        triangles.push_back({row[i], row[i + 1], above[i]});
        if (i + 1 < above.size()) triangles.push_back({row[i + 1], above[i + 1], above[i]});
      }
    }
  }
  return {std::move(positions), std::move(triangles)};
}

/// Moves the points along gentle waves, so that no two models are the same and no large triangle stays flat.
inline void Bend(Geometry::CTriangulation& mesh, uint32_t seed) {
  for (CbVector3f& p : mesh.ModifyPositions()) {
    const CbVector3f old = p;
    for (int i = 0; i < 3; ++i) {
      const float phase = float(seed) * 2.4f + float(i);
      p[i] += 0.3f * std::sin(old[(i + 1) % 3] * 0.5f + phase) + 0.02f * std::sin(old[(i + 2) % 3] * 5 + phase);
    }
  }
}

/// A solid ear mould with 4000 * parts * parts triangles.
inline Geometry::CTriangulation MakeModel(uint32_t seed, uint32_t parts = 5) {
  constexpr const char* c_examples[] = {"CastL", "CastR", "MoldL", "MoldR", "NoiseProtectionL", "NoiseProtectionR"};
  Geometry::CTriangulation mesh =
      Subdivide(ModelFiles::Read(
                    QString(VNB_SOURCE_DIR "/data/Examples/Modeling Output/Example_%1.stl").arg(c_examples[seed % 6])),
                parts);
  Bend(mesh, seed);
  return mesh;
}

}  // namespace LargeModels
