#include "view3d/objects/TriangulationObject.h"

#include <algorithm>
#include <ostream>
#include <utility>

#include "foundation/base/StreamBinary.h"
#include "foundation/shapes/ComputeBoundingSphere.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/mesh/MeshOperatorNormal.h"
#include "view3d/mesh/MeshOperatorTriangleType.h"
#include "view3d/mesh/MeshOperatorVertexAttribute.h"
#include "view3d/render/Material.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/StoredMembers.h"

namespace Usage = Graphics::VertexUsage;
namespace Format = Graphics::VertexFormat;

const CbRTTI KvTriangulationObject::RTTI{
    "KvTriangulationObject", {&KvMeshObject::RTTI}, CreateObject<KvTriangulationObject>};

namespace {

// Whether each edge runs as often in one direction as in the other. Every edge adds a random number or takes it away,
// so the sum is 0 when all cancel each other out, and by chance once in 2^64 meshes.
bool HasNoRim(const Geometry::CTriangulation& mesh) {
  const auto getRandom = [](uint64_t a, uint64_t b) {
    uint64_t x = (std::min(a, b) << 32 | std::max(a, b)) + 0x9E3779B97F4A7C15;
    x = (x ^ (x >> 30)) * 0xBF58476D1CE4E5B9;
    x = (x ^ (x >> 27)) * 0x94D049BB133111EB;
    x ^= x >> 31;
    return a < b ? x : -x;
  };
  uint64_t sum = 0;
  for (const auto& [a, b, c] : mesh.GetTriangles()) sum += getRandom(a, b) + getRandom(b, c) + getRandom(c, a);
  return sum == 0;
}

// Whether every part of the mesh encloses a volume, with its front faces outside.
bool IsClosed(const Geometry::CTriangulation& mesh) {
  if (!HasNoRim(mesh)) return false;
  const std::vector<double> volumes = Geometry::ComputeSignedVolumes(mesh, Geometry::FindComponents(mesh));
  return std::ranges::all_of(volumes, [](double volume) { return volume > 0; });
}

}  // namespace

KvTriangulationObject::KvTriangulationObject() : KvTriangulationObject(std::make_shared<Geometry::CTriangulation>()) {}

KvTriangulationObject::KvTriangulationObject(std::shared_ptr<Geometry::CTriangulation> triangulation)
    : KvTriangulationObject(KvDataInterface(std::move(triangulation))) {}

KvTriangulationObject::KvTriangulationObject(KvNodePtr node)
    : KvTriangulationObject(KvDataInterface(std::move(node))) {}

KvTriangulationObject::KvTriangulationObject(KvDataInterface data)
    : KvDataInterface(std::move(data)),
      builder_({Usage::Position, Usage::Normal, Usage::Color, Usage::Tangent, Usage::Binormal, Usage::TexCoord}) {
  using Graphics::CVertexElement;
  SetName("triangulation object");
  operators_ = {
      std::make_shared<KvMeshOperatorPosition>(CVertexElement{Usage::Position, 0, Format::Float3}),
      std::make_shared<KvMeshOperatorNormal>(CVertexElement{Usage::Normal, 0, Format::Float3}, 0, false),
      std::make_shared<KvMeshOperatorVertexAttribute<KvColorRGBA>>(CVertexElement{Usage::Color, 0, Format::Color},
                                                                   Geometry::Attributes::Color),
      std::make_shared<KvMeshOperatorTriangleType>(),
  };
}

// Operators

void KvTriangulationObject::UseMeshOperator(std::shared_ptr<KvMeshOperator> meshOperator) {
  const auto writesSameElement = [&](const std::shared_ptr<KvMeshOperator>& other) {
    return std::ranges::any_of(meshOperator->GetElementAccesses(), [&](const KvMeshOperator::SElementAccess& access) {
      return access.type == KvMeshOperator::EAccessType::Write && other->IsWriting(access.element.GetUsage());
    });
  };
  const auto last = std::find_if(operators_.rbegin(), operators_.rend(), writesSameElement);
  if (last == operators_.rend()) {
    operators_.push_back(std::move(meshOperator));
  } else {
    *last = std::move(meshOperator);
  }
}

void KvTriangulationObject::UseVertexAttributeOperator(const Graphics::CVertexElement& element,
                                                       const Geometry::CAttributeId<CbVector3f>& attribute) {
  UseMeshOperator(std::make_shared<KvMeshOperatorVertexAttribute<CbVector3f>>(element, attribute));
}

void KvTriangulationObject::RemoveMeshOperators(const Graphics::CVertexElementUsage& usage) {
  std::erase_if(operators_, [&](const auto& each) { return each->IsWriting(usage); });
}

std::shared_ptr<KvMeshOperator> KvTriangulationObject::FindMeshOperator(
    const Graphics::CVertexElementUsage& usage) const {
  const auto last =
      std::find_if(operators_.rbegin(), operators_.rend(), [&](const auto& each) { return each->IsWriting(usage); });
  return last == operators_.rend() ? nullptr : *last;
}

std::shared_ptr<KvMeshOperator> KvTriangulationObject::FindMeshOperator(const CbRTTI& type) const {
  const auto last = std::find_if(operators_.rbegin(), operators_.rend(),
                                 [&](const auto& each) { return each->GetRTTI().IsKindOf(type); });
  return last == operators_.rend() ? nullptr : *last;
}

uint32_t KvTriangulationObject::FindVertexElementFormat(const Graphics::CVertexElementUsage& usage) const {
  const std::shared_ptr<KvMeshOperator> writer = FindMeshOperator(usage);
  if (!writer) return 0;
  return std::ranges::find_if(writer->GetElementAccesses(),
                              [&](const KvMeshOperator::SElementAccess& access) {
                                return access.type == KvMeshOperator::EAccessType::Write &&
                                       access.element.GetUsage() == usage;
                              })
      ->element.format;
}

void KvTriangulationObject::SetSmoothNormalsIterations(uint32_t iterations) {
  smoothNormalsIterations_ = iterations;
  configureNormalOperators();
  discardMesh();
}

void KvTriangulationObject::SetFlatNormals(bool flat) {
  flatNormals_ = flat;
  configureNormalOperators();
  discardMesh();
}

void KvTriangulationObject::configureNormalOperators() {
  for (const auto& each : operators_) {
    if (auto* normal = dynamic_cast<KvMeshOperatorNormal*>(each.get())) {
      normal->SetSmoothNormalsIterations(smoothNormalsIterations_);
      normal->SetFlatNormals(flatNormals_);
    }
  }
}

// Bringing the mesh up to date

void KvTriangulationObject::discardMesh() {
  updatePending_ = false;
  Release();
}

void KvTriangulationObject::Update() {
  updatePending_ = false;
  KvMeshObject::Update();
}

void KvTriangulationObject::CachedUpdate(const KvMeshVertexBitArray& vertices,
                                         const std::vector<Graphics::CVertexElementUsage>* usages) {
  const bool isFirst = !updatePending_;
  const bool fits = vertices.GetBitCount() <= mesh_.GetVertexCount() && (isFirst || mesh_.HasDirtyVertexBits());
  if (fits) {
    mesh_.AddDirtyVertexBits(vertices, isFirst);
    const bool areAllChanged = !isFirst && mesh_.GetVertexElementUsages().empty();
    if (!areAllChanged) mesh_.AddVertexElementUsages(usages, isFirst);
  } else {
    discardMesh();
  }
  updatePending_ = true;
  KvMeshObject::Update();
}

void KvTriangulationObject::SetForceInit(bool force) {
  prepared_.reset();
  KvMeshObject::SetForceInit(force);
}

bool KvTriangulationObject::isPreparedFor(const Geometry::CTriangulation& triangulation) const {
  return prepared_ && prepared_->revision == triangulation.GetRevision();
}

void KvTriangulationObject::PrepareInit() {
  const auto triangulation = GetScopedAccessRead(ELockingMethod::TryOnce);
  if (!triangulation || isPreparedFor(*triangulation)) return;
  convert(*triangulation);
  prepared_ = {.revision = triangulation->GetRevision(), .sphere = {}};
  // Drawing needs the sphere. ComputeBoundingSphere is not called here: an override may wait for a lock.
  if (!getBoundingSphere().IsValid())
    prepared_->sphere = Geometry::ComputeBoundingSphere(triangulation->GetPositions());
}

int32_t KvTriangulationObject::Init(Graphics::CDevice& device) {
  if (!prepareTriangulation()) return 1;
  const auto triangulation = GetScopedAccessRead(ELockingMethod::TryOnce);
  if (!triangulation) return 0;  // stays marked, so it is tried again for the next picture
  KvTriangulationObject::PrepareInit();
  GetBoundingSphere();
  prepared_.reset();
  // The groups above may have computed their bounds without this object while its data was locked.
  if (GetDataNode() && GetFather()) GetFather()->InvalidateBounds();
  GetAttributes().GetAttributeList() = mesh_.GetAttributes().GetIDs();
  hasVertexColors_ = mesh_.GetVertexBuffer().GetVertexDeclaration().FindUsage(Usage::Color);
  return KvMeshObject::Init(device);
}

void KvTriangulationObject::convert(const Geometry::CTriangulation& triangulation) {
  pickableTriangleCount_ = triangulation.GetTriangleCount();
  configureNormalOperators();  // operators may have been added since the settings changed
  const auto compute = [&](Kv3DView::EMeshUpdateMode mode, bool generateDuplicateTable) {
    KvMpTriangulationToMesh conversion;
    conversion.SetInput(mode, triangulation, builder_, operators_, mesh_);
    if (updatePending_) conversion.SetConnectivityCache(connectivity_);  // as large as the mesh: kept for updates only
    if (generateDuplicateTable) conversion.SetGenerateDuplicateTable();
    return conversion.Compute();
  };
  if (updatePending_ && compute(Kv3DView::EMeshUpdateMode::Update, false)) return;
  // A full build makes the buffers stale. If an update was asked for, record the duplicate table for the next ones.
  buffers_.ReleaseAll();
  compute(Kv3DView::EMeshUpdateMode::FullBuild, updatePending_);
  mesh_.GetAttributes().UpdateTriangleMap(GetMaterial(eOS_Normal).GetDefaultAttribute(), mesh_.GetTriangleCount());
  closed_ = IsClosed(triangulation);
}

void KvTriangulationObject::ComputeBoundingBox() {
  if (const auto triangulation = GetScopedAccessRead(ELockingMethod::TryOnce))
    setBoundingBox(Geometry::ComputeBoundingBox(*triangulation));
}

void KvTriangulationObject::ComputeBoundingSphere() {
  if (const auto triangulation = GetScopedAccessRead(ELockingMethod::TryOnce)) {
    const bool isKnown = isPreparedFor(*triangulation) && prepared_->sphere;
    setBoundingSphere(isKnown ? *prepared_->sphere : Geometry::ComputeBoundingSphere(triangulation->GetPositions()));
  }
}

// Picking

// Mesh triangle i is triangle i of the triangulation.
void KvTriangulationObject::fillPickInfo(KvPickInfoTriangulation& info, const KvMpPickMeshTriangles::SIntersectHit& hit,
                                         const KvRay& ray, bool realDistance) {
  KvMeshObject::fillPickInfo(info, hit, ray, realDistance);
  info.SetTriangle(hit.triangle);
}

// Stored form

void KvTriangulationObject::Dump(std::ostream& stream, uint32_t depth) const {
  KvMeshObject::Dump(stream, depth);
  const auto triangulation = GetScopedAccessRead();
  if (!triangulation) throw CbException("The object has no triangulation.");
  const std::string indent = getIndent(depth);
  stream << indent << "    Triangulation:\t" << static_cast<const void*>(triangulation.get()) << '\n'
         << indent << "    #Triangles:   \t" << triangulation->GetTriangleCount() << '\n'
         << indent << "    #Vertices:    \t" << triangulation->GetVertexCount() << '\n';
}

void KvTriangulationObject::Serialize(CbStreamWriteBinary& stream) const {
  const auto shared = GetScopedAccessRead(ELockingMethod::TryOnce);
  if (!shared) throw CbException("The object has no triangulation.");
  Geometry::CTriangulation triangulation = *shared;
  for (const auto& attribute : shared->GetAttributes()) {
    triangulation.SetStored(attribute.domain, attribute.name, true);
  }
  stream.WriteVersion(1);
  KvSceneObject::Serialize(stream);
  stream.Write(GetName());
  stream.Write(QString("CTriangulation"));
  stream.Write(triangulation);
  stream.Write(static_cast<uint32_t>(operators_.size()));
  for (const auto& each : operators_) {
    WriteClassName(stream, *each);
    each->Serialize(stream);
  }
  stream.Write(smoothNormalsIterations_);
  stream.Write(flatNormals_);
}

void KvTriangulationObject::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(1);
  KvSceneObject::Serialize(stream);
  SetName(stream.Read<QString>());
  stream.Read<QString>();  // the kind of data: there is only one
  SetData(std::make_shared<Geometry::CTriangulation>(stream.Read<Geometry::CTriangulation>()));
  OperatorList operators;
  const auto count = stream.Read<uint32_t>();
  for (uint32_t i = 0; i < count; ++i) {
    operators.push_back(CreateByName<KvMeshOperator>(stream.Read<std::string>()));
    operators.back()->Serialize(stream);
  }
  operators_ = std::move(operators);
  smoothNormalsIterations_ = KvMeshOperatorNormal::ReadSmoothNormalsIterations(stream);
  flatNormals_ = stream.Read<bool>();
  Update();
}
