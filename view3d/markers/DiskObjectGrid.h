#pragma once

#include "foundation/base/Color.h"
#include "foundation/graphics/VertexDeclaration.h"
#include "view3d/markers/LineList.h"
#include "view3d/markers/MarkerGroup.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/scenegraph/SceneObject.h"

/// A round floor with a square grid. Both keep their colour up to the inner radius and fade out towards the outer one.
///
/// Call Init with the scene graph first: until then the setters that apply their value keep it and throw CbException.
/// Those named _NoCommit, EnableDisk and EnableGrid leave the applying to CommitChanges.
class KvDiskObjectGrid : public KvMarkerGroup {
 public:
  /// The lines, in a square of side 1 about the origin.
  class KvCircularGridObject : public KvSceneObject {
   public:
    explicit KvCircularGridObject(const KvDiskObjectGrid& owner) : owner_(&owner) {}

    int32_t Init(Graphics::CDevice& device) override;
    int32_t Release() override;
    int32_t DrawGeometry(Graphics::CDevice& device, uint32_t attribute) override;
    using KvSceneObject::DrawGeometry;
    bool IsEmpty() const override { return !owner_ || !owner_->IsGridEnabled() || !(owner_->GetGridWidth() > 0); }
    bool HasVertexColors() const override { return true; }
    const Graphics::CVertexDeclaration* GetVertexDeclaration() const override {
      return &CLineList::GetVertexDeclaration();
    }

   private:
    KvObservablePointerWeak<const KvDiskObjectGrid> owner_;
    CLineList lines_;
  };

  static const CbRTTI RTTI;

  KvDiskObjectGrid() { SetName("KvDiskObjectGrid"); }
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void Init(KvSceneGraph& graph);
  using KvGroupObject::Init;
  /// Places the disk. New radii and a new grid width need `updateGrid`.
  void CommitChanges(bool updateGrid);

  const CbVector3f& GetCenter() const { return centre_; }
  void SetCenter(const CbVector3f& centre) { commit(centre_, centre, false); }
  void SetCenter_NoCommit(const CbVector3f& centre) { centre_ = centre; }
  CbVector3f GetNormal() const;  ///< in the world
  /// One that points downwards is reversed.
  void SetNormal(const CbVector3f& normal) { commit(normal_, normal, false); }
  void SetNormal_NoCommit(const CbVector3f& normal) { normal_ = normal; }
  /// Half of the lines run along this direction, as it appears on the disk.
  void SetGridOrientation(const CbVector3f& direction) { commit(gridOrientation_, direction, false); }
  void SetGridOrientation_NoCommit(const CbVector3f& direction) { gridOrientation_ = direction; }

  float GetInnerRadius() const { return innerRadius_; }
  void SetInnerRadius(float radius) { commit(innerRadius_, radius, true); }
  void SetInnerRadius_NoCommit(float radius) { innerRadius_ = radius; }
  float GetOuterRadius() const { return outerRadius_; }
  void SetOuterRadius(float radius) { commit(outerRadius_, radius, true); }
  void SetOuterRadius_NoCommit(float radius) { outerRadius_ = radius; }

  /// From line to line; there are none unless it is positive. Beyond 512 cells across, only every n-th line is drawn.
  float GetGridWidth() const { return gridWidth_; }
  void SetGridWidth(float width);
  void SetGridWidth_NoCommit(float width) { gridWidth_ = width; }
  /// The side of the smallest square of whole cells around the disk.
  float GetScalingGrid() const;

  const KvColorRGBA& GetGridColor() const { return gridColor_; }
  void SetGridColor(KvColorRGBA color);
  void SetDiskColor(KvColorRGBA color);
  void SetDiskZShiftOffset(float shift);
  void SetGridZShiftOffset(float shift);
  bool IsDiskEnabled() const { return isDiskEnabled_; }
  void EnableDisk(bool enable) { isDiskEnabled_ = enable; }
  bool IsGridEnabled() const { return isGridEnabled_; }
  void EnableGrid(bool enable) { isGridEnabled_ = enable; }

  /// Null before Init.
  KvTriangulationObject* GetDiskObject() const { return disk_.Get(); }
  KvSceneObject* GetCircularGridObject() const { return grid_.Get(); }

 protected:
  void updateDiskAndGridObjects();
  void updateGridObject();
  void updateVertexColoringDisk();
  void onMembersRead() override;

 private:
  static constexpr float c_towardsViewer = -1e-5f;

  template <class T>
  void commit(T& member, const T& value, bool updateGrid) {
    member = value;
    CommitChanges(updateGrid);
  }
  void setUpMembers();
  void checkInitialized() const;
  KvColorRGBA getFaded(KvColorRGBA color, float radius) const;

  bool isInitialized_ = false;
  CbVector3f centre_, normal_{0, 0, 1}, gridOrientation_{1, 0, 0};
  float innerRadius_ = 1, outerRadius_ = 1, gridWidth_ = 0;
  KvColorRGBA diskColor_ = KvColorRGBA::c_WHITE, gridColor_ = KvColorRGBA::c_BLACK;
  bool isDiskEnabled_ = true, isGridEnabled_ = true;
  float diskShift_ = 0, gridShift_ = c_towardsViewer;
  KvObservablePointerWeak<KvTriangulationObject> disk_;
  KvObservablePointerWeak<KvCircularGridObject> grid_;
};
