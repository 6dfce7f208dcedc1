#pragma once

#include <iosfwd>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "foundation/base/Node.h"
#include "foundation/base/Signal.h"
#include "foundation/base/StreamBinary.h"
#include "foundation/math/Transformation.h"
#include "foundation/shapes/BoundingBox3D.h"
#include "foundation/shapes/BoundingSphere.h"
#include "view3d/scenegraph/ClipPlaneAttributes.h"
#include "view3d/scenegraph/PickOptions.h"
#include "view3d/scenegraph/SceneObjectBase.h"
#include "view3d/scenegraph/SceneObjectList.h"

class KvCamera;
class KvConstantBufferUpdater;
class KvGroupObject;
class KvMaterial;
class KvPickInfo;
class KvPickInfoList;
struct KvRay;
class KvRenderStates;
class KvTrackBall;

namespace Graphics {
class CVertexDeclaration;
}

/// A 3D object with its place in the scene tree, its transformation, its bounds, and a material per state.
///
/// Derived classes bring the geometry: Init, DrawGeometry for one attribute, pick and the two Compute operations. An
/// object in a group belongs to that group; deleting it takes it out of the group.
///
/// Messages: Visibility, Selection, Moved (the object or one of its groups), AttributeVisibility, RotationPivot.
class KvSceneObject : public KvSceneObjectBase {
 public:
  /// Selects one of the six materials. Selecting a marked object, active or inactive, makes it MarkedSelected.
  enum EObjectState : uint32_t {
    eOS_Normal,
    eOS_Selected,
    eOS_Inactive,
    eOS_Marked,
    eOS_MarkedSelected,
    eOS_MarkedInactive,
  };
  static constexpr uint32_t c_stateCount = 6;

  /// The attributes that an object draws: kinds of triangles or vertices that have a shader and colours each. An
  /// object without attributes draws the default attribute of its material.
  class KvAttributes {
   public:
    enum class EAbsolutePriority : uint32_t { HighFirst, HighLast, LowFirst, LowLast };
    enum class ERelativePriority : uint32_t { Before, After };

    const std::vector<uint32_t>& GetAttributeList() const { return attributes_; }
    std::vector<uint32_t>& GetAttributeList() { return attributes_; }
    /// Drawn before all others, in this order, when priorities are on.
    const std::vector<uint32_t>& GetHighPriorityAttributeList() const { return high_; }
    std::vector<uint32_t>& GetHighPriorityAttributeList() { return high_; }
    /// Drawn after all others.
    const std::vector<uint32_t>& GetLowPriorityAttributeList() const { return low_; }
    std::vector<uint32_t>& GetLowPriorityAttributeList() { return low_; }

    bool GetAttributePriorities() const { return priorities_; }
    void SetAttributePriorities(bool on) { priorities_ = on; }
    void SetAttributePriority(uint32_t attribute, EAbsolutePriority priority);
    void SetAttributePriority(uint32_t attribute, ERelativePriority priority, uint32_t reference);

    void Serialize(CbStreamWriteBinary& stream) const;
    void Serialize(CbStreamReadBinary& stream);

   private:
    std::vector<uint32_t> attributes_;
    std::vector<uint32_t> high_;
    std::vector<uint32_t> low_;
    bool priorities_ = false;
  };

  static const CbRTTI RTTI;

  KvSceneObject();
  ~KvSceneObject() override;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Sent by groups after they took the object in, gave it back, or passed it on from the first to the second.
  CbSignalT<KvSceneObject&, KvGroupObject&> Appended, Removed;
  CbSignalT<KvSceneObject&, KvGroupObject&, KvGroupObject&> Moved;

  // Place in the tree

  KvGroupObject* GetFather() const { return father_; }
  /// Lets the object find lights and its place in the world without being a member of the group.
  void SetFather(KvGroupObject* father) { father_ = father; }
  const KvSceneObject& GetRoot() const;
  QString GetPath() const;  ///< "/root/group/object"
  bool IsChildOf(const KvGroupObject& group) const;
  virtual KvSceneObject* GetNextObject();  ///< of a depth-first walk; null at its end
  /// The object itself unless it is the one to skip; groups go on from there through the tree.
  virtual KvSceneObject* GetObject(const QString& name, KvSceneObject* after = nullptr);
  virtual KvSceneObject* GetObject(const CbRTTI& type, KvSceneObject* after = nullptr);
  virtual bool Exists(const KvSceneObject& object) const { return &object == this; }
  /// The node by which other threads address the object; null for most objects.
  virtual KvNodePtr GetDataNode() const { return nullptr; }
  virtual bool Exists(const KvNodePtr& node) const { return node && node == GetDataNode(); }
  bool MoveTo(KvGroupObject& group);
  void MoveToListHead();  ///< drawn first of its group
  void MoveToListTail();

  // Transformation

  const KvTransformation& GetTransformation() const { return transformation_; }
  KvTransformation& GetTransformation() { return transformation_; }
  void SetTransformation(const KvTransformation& transformation) { transformation_ = transformation; }
  const CbVector3f& GetTranslation() const { return transformation_.GetTranslation(); }
  void SetTranslation(const CbVector3f& translation) { transformation_.SetTranslation(translation); }
  const CbMatrix4Rf& GetRotation() const { return transformation_.GetRotation(); }
  void SetRotation(const CbMatrix4Rf& rotation) { transformation_.SetRotation(rotation); }
  const CbVector3f& GetScaling() const { return transformation_.GetScaling(); }
  virtual void SetScaling(float factor) { transformation_.SetScaling(factor); }
  const CbVector3f& GetScalingPivot() const { return transformation_.GetScalingPivot(); }
  void SetScalingPivot(const CbVector3f& pivot) { transformation_.SetScalingPivot(pivot); }
  const CbVector3f& GetRotationPivot() const { return transformation_.GetRotationPivot(); }
  void SetRotationPivot(const CbVector3f& pivot);
  void Center();  ///< puts the rotation pivot into the middle of the bounding sphere; the object stays in place
  virtual void Reset() { transformation_.Reset(); }

  CbMatrix4Rf GetLocalXform() const { return transformation_.GetMatrix(); }
  CbMatrix4Rf GetWorldXform() const;
  CbMatrix4Rf GetWorldRotation() const;
  CbVector3f GetWorldScaling() const;

  // Visibility and picking

  void SetVisible(bool visible) override;
  void SetVisible(uint32_t attribute, bool visible);
  using KvSceneObjectBase::IsVisible;
  bool IsVisible(uint32_t attribute) const { return IsVisible() && !invisibleAttributes_.contains(attribute); }
  bool IsVisibleGlobally() const;
  const std::set<uint32_t>& GetInvisibleAttributes() const { return invisibleAttributes_; }
  void SetDragVisible(bool visible) { dragVisible_ = visible; }
  bool IsDragVisible() const { return dragVisible_; }

  using KvSceneObjectBase::IsPickable;
  using KvSceneObjectBase::SetPickable;
  void SetPickable(uint32_t attribute, bool pickable) { pickable_[attribute] = pickable; }
  bool IsPickable(uint32_t attribute) const;
  bool IsPickableGlobally() const;
  /// Added to the distance of the object's hits before they are sorted.
  void SetPickOffset(float offset) { pickOffset_ = offset; }
  float GetPickOffset() const { return pickOffset_; }

  /// Appends the hits of the ray, which is given in the space at the bottom of the scene graph's matrices. With a
  /// restriction only that object counts. True when the list begins with a hit.
  virtual bool pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits, const SPickOptions& options);
  virtual KvRay BeginPick(const KvRay& ray);  ///< the ray in the object's own space; EndPick goes with it
  virtual void EndPick();
  virtual bool GetPickCoordinate(CbVector3f& point, const KvPickInfo& hit) const;
  virtual bool GetPickCoordinateAndNormal(CbVector3f& point, CbVector3f& normal, const KvPickInfo& hit) const;

  // State and materials

  virtual void Select();
  virtual void Unselect();
  void SetSelected(bool selected) {
    if (selected) {
      Select();
    } else {
      Unselect();
    }
  }
  bool IsSelected() const { return state_ == eOS_Selected || state_ == eOS_MarkedSelected; }
  /// Only changes the material; the scene graph's selection stays.
  virtual void SetCurrentState(EObjectState state);
  EObjectState GetCurrentState() const { return state_; }
  const KvMaterial& GetMaterial(EObjectState state) const;
  KvMaterial& GetMaterial(EObjectState state);
  const KvMaterial& GetCurrentMaterial() const { return GetMaterial(state_); }
  KvMaterial& GetCurrentMaterial() { return GetMaterial(state_); }
  const KvAttributes& GetAttributes() const { return attributes_; }
  KvAttributes& GetAttributes() { return attributes_; }
  const KvRenderStates& GetRenderStates() const { return *renderStates_; }
  KvRenderStates& GetRenderStates() { return *renderStates_; }
  const KvClipPlaneAttributes& GetClipPlaneAttributes() const { return clipPlanes_; }
  KvClipPlaneAttributes& GetClipPlaneAttributes() { return clipPlanes_; }
  /// Null for objects that do not move while they are drawn.
  std::shared_ptr<KvConstantBufferUpdater>& GetConstantBufferUpdater() { return updater_; }

  // Bounds, in the object's own space

  const KvBoundingBox3D& GetBoundingBox();
  const KvBoundingSphere& GetBoundingSphere();
  KvBoundingSphere GetWorldBoundingSphere();  ///< the same in world coordinates
  bool IsBoundingBoxComputed() const { return boxComputed_; }
  bool IsBoundingSphereComputed() const { return sphereComputed_; }
  virtual void ComputeBoundingBox();     ///< here: the box around the sphere
  virtual void ComputeBoundingSphere();  ///< here: none
  void InvalidateBounds() override;      ///< also calls the father's

  // Drawing

  /// What Init computes without the device. A group lets its objects do that side by side on worker threads, then
  /// initialises each. It is not always called, must not wait for a lock, and must touch no other object.
  virtual void PrepareInit() {}
  int32_t BeginDraw(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  int32_t EndDraw(Graphics::CDevice& device) override;
  /// Called by the shader between its passes.
  virtual int32_t DrawGeometry(Graphics::CDevice& device, uint32_t attribute);
  virtual int32_t DrawGeometry(Graphics::CDevice& device);
  /// True for closed surfaces that nothing cuts open: effects leave out the back faces of opaque ones.
  virtual bool AreBackFacesHidden(const Graphics::CDevice&) { return false; }
  /// True when nothing of the object can be in the picture under the device's transformations: effects skip it.
  virtual bool IsBesidePicture(const Graphics::CDevice&) { return false; }
  /// What the drawn vertices hold; null for objects that are no mesh.
  virtual const Graphics::CVertexDeclaration* GetVertexDeclaration() const { return nullptr; }
  /// Moves the object's depth by that much, of a range from 0 to 1.
  void SetShift(float shift) { shift_ = shift; }
  void SetForceInit(bool force) override;  ///< true is passed on to all groups above

  // Dragging with a trackball, which writes into the object's transformation

  virtual void BeginDragging(KvTrackBall& trackBall);
  virtual void ContinueDragging(KvTrackBall& trackBall);
  virtual void EndDragging(KvTrackBall& trackBall);
  bool IsBeingDragged() const { return beingDragged_; }

  void Update(KvObservable& sender, EMessage message, void* data) override;
  using KvSceneObjectBase::Update;

  virtual void Dump(std::ostream& stream, uint32_t depth) const;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  void setBoundingBox(const KvBoundingBox3D& box);
  void setBoundingSphere(const KvBoundingSphere& sphere);
  const KvBoundingBox3D& getBoundingBox() const { return box_; }
  const KvBoundingSphere& getBoundingSphere() const { return sphere_; }
  void invalidateBoundingBox();
  void invalidateBoundingSphere();
  float getRealDistance(const CbVector3f& a, const CbVector3f& b) const;  ///< in the world, of points of the object
  static std::string getIndent(uint32_t depth);

  bool beingDragged_ = false;

 private:
  friend class KvGroupObject;

  KvGroupObject* father_ = nullptr;
  KvSceneObjectList* list_ = nullptr;  ///< of the father, that holds the object; null: no member
  KvSceneObjectList::iterator position_;
  KvTransformation transformation_;
  KvBoundingBox3D box_;
  KvBoundingSphere sphere_;
  bool boxComputed_ = false;
  bool sphereComputed_ = false;

  EObjectState state_ = eOS_Normal;
  std::unique_ptr<KvMaterial[]> materials_;
  std::unique_ptr<KvRenderStates> renderStates_;
  KvClipPlaneAttributes clipPlanes_{*this};
  std::shared_ptr<KvConstantBufferUpdater> updater_;
  KvAttributes attributes_;
  std::set<uint32_t> invisibleAttributes_;
  std::map<uint32_t, bool> pickable_;
  bool dragVisible_ = true;
  float pickOffset_ = 0;
  float shift_ = 0;
  CbMatrix4Rf savedProjection_{};
};
