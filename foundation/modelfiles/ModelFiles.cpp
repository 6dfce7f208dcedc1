#include "foundation/modelfiles/ModelFiles.h"

#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <cstring>

#include "foundation/base/FileSystem.h"
#include "foundation/modelfiles/Readers.h"
#include "foundation/shapes/MeshAlgorithms.h"

namespace ModelFiles {

Geometry::CTriangulation MakeMesh(const std::vector<CbVector3f>& points, const std::vector<Triangle>& triangles) {
  CMeshBuilder mesh(triangles.size());
  std::vector<uint32_t> indices(points.size(), Geometry::c_none);  // a point that no triangle uses stays out
  for (const CbVector3f& point : points)
    if (!IsFinite(point)) ThrowNoGeometry();
  for (Triangle triangle : triangles) {
    for (uint32_t& corner : triangle) {
      if (corner >= points.size()) ThrowNoGeometry();
      uint32_t& index = indices[corner];
      if (index == Geometry::c_none) index = mesh.AddPoint(points[corner]);
      corner = index;
    }
    mesh.AddTriangle(triangle[0], triangle[1], triangle[2]);
  }
  return mesh.Finish();
}

Geometry::CTriangulation MakeSurface(const std::vector<CbVector3f>& points, const std::vector<CbVector3f>& normals) {
  if (points.size() < 4) ThrowNoGeometry();
  try {
    return Geometry::SurfaceFromPoints(points, normals);
  } catch (const CbException&) {  // all in one place
    ThrowNoGeometry();
  }
}

Geometry::CTriangulation Read(const QString& path) {
  QFile file(path);
  if (!QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly)) throw CbException("File not found.");
  const QString format = QFileInfo(path).suffix().toLower();
  Geometry::CTriangulation mesh;
  if (format == "stl")
    mesh = ReadStl(file);
  else if (format == "ply")
    mesh = ReadPly(file.readAll());
  else if (format == "asc")
    mesh = ReadAsc(file.readAll());
  else if (format == "hps")
    mesh = ReadHps(file.readAll());
  else
    throw CbException("Unknown file format specified.");
  if (mesh.IsEmpty()) ThrowNoGeometry();
  Geometry::MirrorY(mesh);
  return mesh;
}

static void WriteStl(QIODevice& file, const Geometry::CTriangulation& mesh, const QByteArray& header) {
  constexpr size_t c_triangleSize = 50, c_atOnce = 65536;
  const auto write = [&](const char* data, size_t size) { KvFileSystem::Write(file, {data, qsizetype(size)}); };
  write(header.leftJustified(80, '\0', true).data(), 80);
  const uint32_t count = mesh.GetTriangleCount();
  write(reinterpret_cast<const char*>(&count), sizeof count);

  const auto mirrored = [&](uint32_t vertex) {
    const CbVector3f& p = mesh.GetPositions()[vertex];
    return CbVector3f{p.x, -p.y, p.z};
  };
  std::vector<char> buffer(std::min<size_t>(count, c_atOnce) * c_triangleSize);
  size_t filled = 0;
  for (const auto& [a, b, c] : mesh.GetTriangles()) {
    CbVector3f record[4] = {{}, mirrored(a), mirrored(c), mirrored(b)};
    record[0] = Cross(record[2] - record[1], record[3] - record[1]).GetNormalized();
    std::memcpy(buffer.data() + filled, record, sizeof record);
    filled += c_triangleSize;
    if (filled == buffer.size()) write(buffer.data(), std::exchange(filled, 0));
  }
  write(buffer.data(), filled);
}

void WriteStl(const QString& path, const Geometry::CTriangulation& mesh, const QByteArray& header) {
  KvFileSystem::ReplaceFile(path, [&](QIODevice& file) { WriteStl(file, mesh, header); });
}

}  // namespace ModelFiles
