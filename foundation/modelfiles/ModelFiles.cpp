#include "foundation/modelfiles/ModelFiles.h"

#include <tbb/parallel_pipeline.h>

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

namespace {

constexpr size_t c_stlHeaderSize = 80, c_stlRecordSize = 50;
constexpr size_t c_trianglesPerBlock = 16384;
constexpr size_t c_blocksInFlight = 8;

/// A run of the triangles of one mesh.
struct SBlock {
  const SPlacedMesh* part;
  std::span<const Triangle> triangles;
};

QByteArray MakeStlRecords(const SBlock& block, const CbMatrix4Rf& move) {
  const std::span<const CbVector3f> positions = block.part->mesh->GetPositions();
  // Even the identity would change the sign of a zero.
  const bool isMoved = block.part->placement != CbMatrix4Rf::IDENTITY || move != CbMatrix4Rf::IDENTITY;
  const auto inFile = [&](uint32_t vertex) {
    CbVector3f p = positions[vertex];
    if (isMoved) p = move.TransformPoint(block.part->placement.TransformPoint(p));
    return CbVector3f{p.x, -p.y, p.z};
  };
  QByteArray records(qsizetype(block.triangles.size() * c_stlRecordSize), '\0');
  char* next = records.data();
  for (const auto& [a, b, c] : block.triangles) {
    CbVector3f record[4] = {{}, inFile(a), inFile(c), inFile(b)};
    record[0] = Cross(record[2] - record[1], record[3] - record[1]).GetNormalized();
    std::memcpy(next, record, sizeof record);
    next += c_stlRecordSize;
  }
  return records;
}

/// Other threads make the next blocks while one is written.
void WriteBlocks(QFileDevice& file, std::span<const SBlock> blocks, const CbMatrix4Rf& move) {
  auto next = blocks.begin();
  const auto take = [&](tbb::flow_control& control) {
    if (next != blocks.end()) return *next++;
    control.stop();
    return SBlock{};
  };
  const auto make = [&](const SBlock& block) { return MakeStlRecords(block, move); };
  const auto write = [&](const QByteArray& records) {
    KvFileSystem::Write(file, records);
    KvFileSystem::BeginFlush(file);
  };
  tbb::parallel_pipeline(c_blocksInFlight,
                         tbb::make_filter<void, SBlock>(tbb::filter_mode::serial_in_order, take) &
                             tbb::make_filter<SBlock, QByteArray>(tbb::filter_mode::parallel, make) &
                             tbb::make_filter<QByteArray, void>(tbb::filter_mode::serial_in_order, write));
}

}  // namespace

void WriteStl(const QString& path, std::span<const SPlacedMesh> parts, const CbMatrix4Rf& move,
              const QByteArray& header) {
  std::vector<SBlock> blocks;
  uint32_t count = 0;
  for (const SPlacedMesh& part : parts) {
    const std::span<const Triangle> triangles = part.mesh->GetTriangles();
    count += part.mesh->GetTriangleCount();
    for (size_t first = 0; first < triangles.size(); first += c_trianglesPerBlock) {
      blocks.push_back({&part, triangles.subspan(first, std::min(c_trianglesPerBlock, triangles.size() - first))});
    }
  }
  KvFileSystem::ReplaceFile(path, [&](QFileDevice& file) {
    KvFileSystem::Write(file, header.leftJustified(c_stlHeaderSize, '\0', true));
    KvFileSystem::Write(file, {reinterpret_cast<const char*>(&count), sizeof count});
    WriteBlocks(file, blocks, move);
  });
}

void WriteStl(const QString& path, const Geometry::CTriangulation& mesh, const QByteArray& header) {
  const SPlacedMesh whole{&mesh, {}};
  WriteStl(path, {&whole, 1}, {}, header);
}

}  // namespace ModelFiles
