#include "foundation/shapes/MeshAlgorithms.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <tbb/parallel_reduce.h>

#include <algorithm>
#include <cmath>
#include <numeric>

#include "foundation/base/Exception.h"
#include "foundation/shapes/RimEdges.h"

namespace Geometry {
namespace {

constexpr uint32_t c_grain = 4096;
using Range = tbb::blocked_range<uint32_t>;

CbVector3f GetAreaNormal(std::span<const CbVector3f> positions, const CTriangulation::Triangle& t) {
  return Cross(positions[t[1]] - positions[t[0]], positions[t[2]] - positions[t[0]]);
}

/// Of the tetrahedron between a triangle and a point near the mesh, so that no digits are lost far from the origin.
double GetSignedVolume(const CTriangulation& mesh, const CTriangulation::Triangle& t) {
  const auto positions = mesh.GetPositions();
  return double(Dot(positions[t[0]] - positions[0], GetAreaNormal(positions, t))) / 6;
}

/// Volume, first and second moments about a reference point, all times the factors that the tetrahedra leave out.
struct SMoments {
  double volume = 0, first[3] = {}, second[6] = {};  // second: xx yy zz xy yz zx

  void AddTetrahedron(const double (&a)[3], const double (&b)[3], const double (&c)[3]) {
    const double determinant =
        a[0] * (b[1] * c[2] - b[2] * c[1]) + a[1] * (b[2] * c[0] - b[0] * c[2]) + a[2] * (b[0] * c[1] - b[1] * c[0]);
    volume += determinant;
    double sum[3];
    for (int i = 0; i < 3; ++i) {
      sum[i] = a[i] + b[i] + c[i];
      first[i] += determinant * sum[i];
    }
    for (int i = 0; i < 6; ++i) {
      const int j = i % 3, k = i < 3 ? i : (i + 1) % 3;
      second[i] += determinant * (sum[j] * sum[k] + a[j] * a[k] + b[j] * b[k] + c[j] * c[k]);
    }
  }
  SMoments operator+(const SMoments& other) const {
    SMoments sum = *this;
    sum.volume += other.volume;
    for (int i = 0; i < 3; ++i) sum.first[i] += other.first[i];
    for (int i = 0; i < 6; ++i) sum.second[i] += other.second[i];
    return sum;
  }
};

}  // namespace

void Transform(CTriangulation& mesh, const CbMatrix4Rf& matrix) {
  const auto positions = mesh.ModifyPositions();
  tbb::parallel_for(Range(0, mesh.GetVertexCount(), c_grain), [&](const Range& range) {
    for (uint32_t i = range.begin(); i < range.end(); ++i) positions[i] = matrix.TransformPoint(positions[i]);
  });

  const CbMatrix4Rf forNormals = matrix.GetNormalMatrix();
  mesh.ModifyNormals([&](CbVector3f& n) { n = forNormals.TransformDirection(n).GetNormalized(); });
  if (matrix.GetDeterminant() < 0) mesh.FlipTriangles();
}

void MirrorY(CTriangulation& mesh) {
  for (CbVector3f& position : mesh.ModifyPositions()) position.y = -position.y;
  mesh.ModifyNormals([](CbVector3f& n) { n.y = -n.y; });
  mesh.FlipTriangles();
}

void CenterTriangulation(CTriangulation& mesh) {
  const KvBoundingBox3D box = ComputeBoundingBox(mesh);
  if (!box.IsValid()) return;
  const CbVector3f centre = box.GetCenter();
  for (CbVector3f& position : mesh.ModifyPositions()) position -= centre;
}

KvBoundingBox3D ComputeBoundingBox(const CTriangulation& mesh) {
  KvBoundingBox3D box;
  for (const CbVector3f& position : mesh.GetPositions()) box.Extend(position);
  return box;
}

KvBoundingBox3D ComputeBoundingBox(const CTriangulation& mesh, const CbMatrix4Rf& matrix) {
  KvBoundingBox3D box;
  for (const CbVector3f& position : mesh.GetPositions()) box.Extend(matrix.TransformPoint(position));
  return box;
}

std::optional<SMassProperties> ComputeMassProperties(const CTriangulation& mesh) {
  if (mesh.IsEmpty()) return {};
  const auto positions = mesh.GetPositions();
  const auto triangles = mesh.GetTriangles();
  const CbVector3f& origin = positions[triangles[0][0]];  // near the mesh, so that no digits are lost far from 0
  const SMoments sum = tbb::parallel_deterministic_reduce(
      Range(0, mesh.GetTriangleCount(), c_grain), SMoments{},
      [&](const Range& range, SMoments moments) {
        for (uint32_t t = range.begin(); t < range.end(); ++t) {
          double corners[3][3];
          for (int k = 0; k < 3; ++k)
            for (int i = 0; i < 3; ++i) corners[k][i] = double(positions[triangles[t][k]][i]) - origin[i];
          moments.AddTetrahedron(corners[0], corners[1], corners[2]);
        }
        return moments;
      },
      std::plus<>());

  const double volume = sum.volume / 6;
  if (!(volume > 0) || !std::isfinite(volume)) return {};
  double centre[3], central[6];
  for (int i = 0; i < 3; ++i) centre[i] = sum.first[i] / 24 / volume;
  for (int i = 0; i < 6; ++i) {
    const int j = i % 3, k = i < 3 ? i : (i + 1) % 3;
    central[i] = sum.second[i] / 120 - volume * centre[j] * centre[k];
  }
  const auto [xx, yy, zz, xy, yz, zx] = central;
  return SMassProperties{
      .volume = float(volume),
      .centre = {float(origin.x + centre[0]), float(origin.y + centre[1]), float(origin.z + centre[2])},
      .inertia = {CbVector3f{float(yy + zz), float(-xy), float(-zx)},
                  CbVector3f{float(-xy), float(zz + xx), float(-yz)},
                  CbVector3f{float(-zx), float(-yz), float(xx + yy)}}};
}

double ComputeSignedVolume(const CTriangulation& mesh) {
  double volume = 0;
  for (const auto& triangle : mesh.GetTriangles()) volume += GetSignedVolume(mesh, triangle);
  return volume;
}

std::vector<double> ComputeSignedVolumes(const CTriangulation& mesh, std::span<const uint32_t> components) {
  std::vector<double> volumes(components.empty() ? 0 : std::ranges::max(components) + 1);
  for (size_t i = 0; i < components.size(); ++i)
    volumes[components[i]] += GetSignedVolume(mesh, mesh.GetTriangles()[i]);
  return volumes;
}

void ComputeNormals(CTriangulation& mesh) {
  mesh.GetOrCreate(Attributes::Normal) = ComputeNormals(mesh, mesh.GetPositions());
}

std::vector<CbVector3f> ComputeNormals(const CTriangulation& mesh, std::span<const CbVector3f> positions) {
  std::vector<CbVector3f> normals(positions.size());
  for (const auto& triangle : mesh.GetTriangles()) {
    const CbVector3f normal = GetAreaNormal(positions, triangle);
    for (uint32_t vertex : triangle) normals[vertex] += normal;
  }
  for (CbVector3f& normal : normals) normal = normal.GetNormalized();
  return normals;
}

void SmoothNormals(const CTriangulation& mesh, std::span<CbVector3f> normals) {
  constexpr float c_ownWeight = 4;
  std::vector<CbVector3f> sums(normals.size());
  for (const auto& [a, b, c] : mesh.GetTriangles()) {
    sums[a] += normals[b] + normals[c];
    sums[b] += normals[a] + normals[c];
    sums[c] += normals[a] + normals[b];
  }
  for (size_t i = 0; i < sums.size(); ++i) normals[i] = (c_ownWeight * normals[i] + sums[i]).GetNormalized();
}

void IdentifyNormalSets(CTriangulation& mesh, float angle) {
  const CAdjacency adjacency(mesh);
  const auto positions = mesh.GetPositions();
  const auto triangles = mesh.GetTriangles();
  std::vector<CbVector3f> normals(triangles.size());
  tbb::parallel_for(Range(0, mesh.GetTriangleCount(), c_grain), [&](const Range& range) {
    for (uint32_t t = range.begin(); t < range.end(); ++t)
      normals[t] = GetAreaNormal(positions, triangles[t]).GetNormalized();
  });

  const float leastCosine = std::cos(angle);
  const auto hasNoArea = [&](uint32_t t) { return normals[t] == CbVector3f{}; };
  std::vector<int32_t>& sets = mesh.GetOrCreate(Attributes::NormalSet);
  std::fill(sets.begin(), sets.end(), -1);
  int32_t count = 0;
  std::vector<uint32_t> open;
  const auto flood = [&](uint32_t start) {
    sets[start] = count;
    open.push_back(start);
    while (!open.empty()) {
      const uint32_t t = open.back();
      open.pop_back();
      for (uint32_t other : adjacency.GetNeighbours(t)) {
        if (other == c_none || sets[other] >= 0) continue;
        // A triangle without area joins whoever comes first, but is no way over an edge.
        if (!hasNoArea(other) && (hasNoArea(t) || Dot(normals[t], normals[other]) <= leastCosine)) continue;
        sets[other] = count;
        open.push_back(other);
      }
    }
    ++count;
  };
  for (uint32_t t = 0; t < triangles.size(); ++t)
    if (sets[t] < 0 && !hasNoArea(t)) flood(t);
  for (uint32_t t = 0; t < triangles.size(); ++t)
    if (sets[t] < 0) flood(t);
}

float ComputeMeanEdgeLength(const CTriangulation& mesh) {
  const auto at = mesh.GetPositions();
  double sum = 0;
  for (const auto& [a, b, c] : mesh.GetTriangles())
    sum += (at[b] - at[a]).Length() + (at[c] - at[b]).Length() + (at[a] - at[c]).Length();
  return mesh.IsEmpty() ? 0 : float(sum / (3.0 * mesh.GetTriangleCount()));
}

uint32_t CountOpenEdges(const CTriangulation& mesh) { return uint32_t(FindRimEdges(mesh, CAdjacency(mesh)).size()); }

std::vector<uint32_t> FindComponents(const CTriangulation& mesh) {
  // Every vertex points to a smaller one of its component, or to itself.
  std::vector<uint32_t> parents(mesh.GetVertexCount());
  std::iota(parents.begin(), parents.end(), 0);
  const auto find = [&](uint32_t vertex) {
    while (parents[vertex] != vertex) vertex = parents[vertex] = parents[parents[vertex]];
    return vertex;
  };
  for (const auto& triangle : mesh.GetTriangles()) {
    uint32_t smallest = find(triangle[0]);
    for (int k = 1; k < 3; ++k) {
      const uint32_t other = find(triangle[k]);
      parents[std::max(smallest, other)] = std::min(smallest, other);
      smallest = std::min(smallest, other);
    }
  }

  std::vector<uint32_t> numbers(mesh.GetVertexCount(), c_none), result;
  result.reserve(mesh.GetTriangleCount());
  uint32_t count = 0;
  for (const auto& triangle : mesh.GetTriangles()) {
    uint32_t& number = numbers[find(triangle[0])];
    if (number == c_none) number = count++;
    result.push_back(number);
  }
  return result;
}

std::vector<KvBoundingBox3D> ComputeComponentBoxes(const CTriangulation& mesh, std::span<const uint32_t> components,
                                                   const CbMatrix4Rf& matrix) {
  std::vector<KvBoundingBox3D> boxes(components.empty() ? 0 : std::ranges::max(components) + 1);
  for (size_t i = 0; i < components.size(); ++i)
    for (uint32_t corner : mesh.GetTriangles()[i])
      boxes[components[i]].Extend(matrix.TransformPoint(mesh.GetPositions()[corner]));
  return boxes;
}

}  // namespace Geometry
