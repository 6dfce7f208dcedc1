#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "foundation/base/DataInterface.h"
#include "foundation/shapes/Triangulation.h"
#include "view3d/mesh/TriangulationToMesh.h"
#include "view3d/objects/MeshObject.h"

/// Shows a triangulation that it shares with its owner. After a change of the triangulation call Update, or
/// CachedUpdate when only the data of some vertices changed; the object is brought up to date before it is next drawn.
///
/// A list of mesh operators decides what the drawn vertices carry. By default these are position, normal, the vertex
/// attribute "color" and the triangle attribute "triangleType", which selects materials; the last two only where the
/// triangulation has them.
class KvTriangulationObject : public KvDataInterface<Geometry::CTriangulation>, public KvMeshObject {
 public:
  using OperatorList = std::vector<std::shared_ptr<KvMeshOperator>>;

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvTriangulationObject();  ///< with an empty triangulation of its own
  explicit KvTriangulationObject(std::shared_ptr<Geometry::CTriangulation> triangulation);
  /// While another thread holds the node's lock the object is not brought up to date; each frame tries again.
  explicit KvTriangulationObject(KvNodePtr node);

  KvNodePtr GetDataNode() const override { return KvDataInterface::GetDataNode(); }

  void Update() override;
  /// For changed vertex data under unchanged triangles. Without usages all elements count as changed.
  void CachedUpdate(const KvMeshVertexBitArray& vertices,
                    const std::vector<Graphics::CVertexElementUsage>* usages = nullptr);
  using KvMeshObject::Update;

  /// Takes the place of the last operator that writes one of the same elements, or becomes the last one. Operators
  /// work for one object only: objects are prepared side by side.
  void UseMeshOperator(std::shared_ptr<KvMeshOperator> meshOperator);
  void UseVertexAttributeOperator(const Graphics::CVertexElement& element,
                                  const Geometry::CAttributeId<CbVector3f>& attribute);
  void RemoveMeshOperators(const Graphics::CVertexElementUsage& usage);
  std::shared_ptr<KvMeshOperator> FindMeshOperator(const Graphics::CVertexElementUsage& usage) const;
  std::shared_ptr<KvMeshOperator> FindMeshOperator(const CbRTTI& type) const;
  /// 0 when no operator writes the element.
  uint32_t FindVertexElementFormat(const Graphics::CVertexElementUsage& usage) const;
  const OperatorList& GetMeshOperatorList() const { return operators_; }
  OperatorList& GetMeshOperatorList() { return operators_; }
  /// Orders the elements that the operators ask for, and drops what it doesn't know.
  void SetVertexDeclarationBuilder(Graphics::CVertexDeclarationBuilderDynamic builder) {
    builder_ = std::move(builder);
  }
  const Graphics::CVertexDeclarationBuilderDynamic& GetVertexDeclarationBuilder() const { return builder_; }

  void SetSmoothNormalsIterations(uint32_t iterations);
  uint32_t GetSmoothNormalsIterations() const { return smoothNormalsIterations_; }
  void SetFlatNormals(bool flat);
  bool GetFlatNormals() const { return flatNormals_; }

  /// Whether the triangulation is drawn once, at the object's place. Shortcuts that take its vertices for the object's
  /// shape must ask.
  virtual bool IsTriangulationDrawnInPlace() const { return true; }

  void SetForceInit(bool force) override;
  void PrepareInit() override;
  int32_t Init(Graphics::CDevice& device) override;
  bool HasVertexColors() const override { return hasVertexColors_; }
  void ComputeBoundingSphere() override;
  void ComputeBoundingBox() override;
  void Dump(std::ostream& stream, uint32_t depth) const override;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  /// For objects that make their triangulation themselves: called by Init on the scene's thread, before the conversion.
  /// What PrepareInit converted ahead is dropped when this changes or replaces the triangulation.
  /// False: it could not be made; Init returns 1 and is tried again for the next picture.
  virtual bool prepareTriangulation() { return true; }
  uint32_t getPickableTriangleCount() override { return pickableTriangleCount_; }
  void fillPickInfo(KvPickInfoTriangulation& info, const KvMpPickMeshTriangles::SIntersectHit& hit, const KvRay& ray,
                    bool realDistance) override;

 private:
  /// The mesh is up to date, its buffers are not yet.
  struct SPrepared {
    uint64_t revision;  // of the triangulation
    std::optional<KvBoundingSphere> sphere;
  };

  explicit KvTriangulationObject(KvDataInterface data);

  bool isPreparedFor(const Geometry::CTriangulation& triangulation) const;
  void configureNormalOperators();
  void discardMesh();  ///< only a full build can follow
  void convert(const Geometry::CTriangulation& triangulation);

  Graphics::CVertexDeclarationBuilderDynamic builder_;
  OperatorList operators_;
  KvMpTriangulationToMesh::KvConnectivityCache connectivity_;
  std::optional<SPrepared> prepared_;
  bool hasVertexColors_ = false;
  uint32_t smoothNormalsIterations_ = 0;
  bool flatNormals_ = false;
  uint32_t pickableTriangleCount_ = 0;
};
