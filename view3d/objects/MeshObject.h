#pragma once

#include "foundation/shapes/Ray.h"
#include "view3d/mesh/Mesh.h"
#include "view3d/mesh/MeshBuffers.h"
#include "view3d/objects/PickInfoTriangulation.h"
#include "view3d/objects/PickMeshTriangles.h"
#include "view3d/scenegraph/SceneObject.h"

/// Draws a mesh and finds the triangles that a ray meets. Derived objects fill the mesh before they call Init, and may
/// replace single steps of picking.
///
/// All picking is done in the object's own coordinates.
class KvMeshObject : public KvSceneObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  const KvMesh& GetMesh() const { return mesh_; }

  /// The nearest hit of a ray. The distance is the ray parameter, in lengths of the normalised direction.
  virtual bool PurePick(const KvRay& ray, KvPickInfoTriangulation& info);
  /// Appends all hits, whether visible and pickable or not.
  bool PickIntoList(const KvRay& ray, KvPickInfoList& list) { return purePickIntoList(ray, list); }
  virtual CbVector3f GetPickCoordinate(const KvPickInfoTriangulation& info) const;
  virtual CbVector3f GetPickNormal(const KvPickInfoTriangulation& info) const;
  /// False unless the info is a hit of this object; the second also takes hits that a clip plane cut away.
  bool GetPickCoordinate(CbVector3f& point, const KvPickInfo& info) const override;
  bool GetPickCoordinateAndNormal(CbVector3f& point, CbVector3f& normal, const KvPickInfo& info) const override;

  int32_t Init(Graphics::CDevice& device) override;
  int32_t Release() override;
  bool IsEmpty() const override;
  int32_t DrawGeometry(Graphics::CDevice& device) override;
  int32_t DrawGeometry(Graphics::CDevice& device, uint32_t attribute) override;
  bool AreBackFacesHidden(const Graphics::CDevice& device) override;
  bool IsBesidePicture(const Graphics::CDevice& device) override;
  const Graphics::CVertexDeclaration* GetVertexDeclaration() const override {
    return &mesh_.GetVertexBuffer().GetVertexDeclaration();
  }

 protected:
  struct SVertex {
    CbVector3f position{0, 0, 0};
    CbVector3f normal{0, 0, 0};
  };

  bool pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& list, const SPickOptions& options) override;
  /// Whether it is worth looking at the triangles at all.
  virtual bool pickPredicate(const KvRay& ray, const KvCamera& camera);
  virtual void pickMesh(const KvRay& ray, KvMpPickMeshTriangles::SIntersectData& data);
  virtual void fillPickInfo(KvPickInfoTriangulation& info, const KvMpPickMeshTriangles::SIntersectHit& hit,
                            const KvRay& ray, bool realDistance);
  /// Distances in this list are real ones, in the world.
  virtual bool purePickIntoList(const KvRay& ray, KvPickInfoList& list);
  virtual bool isBackfaceTrianglePicked(uint32_t triangle, const KvRay& ray);
  virtual uint32_t getPickableTriangleCount() { return mesh_.GetTriangleCount(); }
  std::array<SVertex, 3> getTriangle(uint32_t triangle) const;

  KvMesh mesh_;
  KvMeshDeviceBuffers buffers_;
  /// Set by whoever changed the mesh in place: the next Init transfers the changes instead of building all anew, and
  /// Release keeps mesh and buffers until then.
  bool updatePending_ = false;
  /// Whether the mesh encloses a volume: from outside one never sees a back face.
  bool closed_ = false;
};
