#pragma once

#include <utility>

#include "view3d/scenegraph/SceneObject.h"

/// An inner node of the scene: draws, picks, selects, bounds and stores its members, and owns them.
///
/// Lights stand in a list of their own; effects collect them from an object's groups upwards. The scene graph's
/// observers hear message Regrouped with the group as data whenever members come, go or change places.
///
/// A composite is a group that makes members of its own. Reading a group replaces all its members and lights, and
/// anybody may remove one. So a composite holds them by KvObservablePointerWeak, gives each a name of its own, gets
/// them with findOrMakeMember, and in onMembersRead sets again what is not stored, such as shaders and properties.
class KvGroupObject : public KvSceneObject {
 public:
  static const CbRTTI RTTI;

  KvGroupObject();
  explicit KvGroupObject(KvNodePtr node);
  ~KvGroupObject() override;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Lights go to the lights, anything else is drawn last from now on. It loses shaders that belong to another scene.
  template <class T>
  T& AppendItem(std::unique_ptr<T> object) {
    T& item = *object;
    append(std::unique_ptr<KvSceneObject>(std::move(object)));
    return item;
  }
  /// Gives the member back, unselected and released; null when it is none. Dropping the result deletes it.
  std::unique_ptr<KvSceneObject> RemoveItem(KvSceneObject& object);
  void RemoveAllItems();  ///< and deletes them; lights stay
  void RemoveAllLights();

  /// False when the target is the group, the object, or below it. Within a scene device resources and shaders stay.
  bool MoveTo(KvSceneObject& object, KvGroupObject& target);
  using KvSceneObject::MoveTo;
  void MoveToListHead(KvSceneObject& object);
  void MoveToListTail(KvSceneObject& object);
  using KvSceneObject::MoveToListHead;
  using KvSceneObject::MoveToListTail;

  const KvSceneObjectList& GetObjectList() const { return objects_; }
  const KvSceneObjectList& GetLightObjectList() const { return lights_; }
  uint32_t GetObjectCount() const { return static_cast<uint32_t>(objects_.size()); }
  uint32_t FindIndex(const KvSceneObject& object) const;  ///< 0xFFFFFFFF when it is no member
  KvSceneObject* GetObject(uint32_t index) const;         ///< null behind the end

  /// A depth-first walk from the group or from behind the given object. It goes on beyond the group's own members.
  KvSceneObject* GetObject(const QString& name, KvSceneObject* after = nullptr) override;
  KvSceneObject* GetObject(const CbRTTI& type, KvSceneObject* after = nullptr) override;
  KvSceneObject* GetNextObject() override;
  bool Exists(const KvSceneObject& object) const override;
  bool Exists(const KvNodePtr& node) const override;
  KvNodePtr GetDataNode() const override { return node_; }
  /// Members of the kind; groups that are not of it are searched too.
  void CollectObjects(const CbRTTI& type, KvSceneObjectList& found) const;

  void ComputeBoundingBox() override;
  void ComputeBoundingSphere() override;
  /// Of visible members only; not kept.
  KvBoundingBox3D ComputeVisibleBoundingBox() const;
  KvBoundingSphere ComputeVisibleBoundingSphere() const;

  void SetSceneGraph(KvSceneGraph* graph) override;
  void SetCurrentState(EObjectState state) override;
  void Select() override;
  void Unselect() override;

  int32_t Init(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  void OnBeforeResizeBuffers(Graphics::CDevice& device) override;
  int32_t Release() override;

  bool pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits, const SPickOptions& options) override;

  void Update(KvObservable& sender, EMessage message, void* data) override;
  using KvSceneObject::Update;

  void Dump(std::ostream& stream, uint32_t depth) const override;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  /// A member or light has come: appended, read, or moved here.
  virtual void onMemberAdded(KvSceneObject&) {}
  /// A member or light has gone: removed, moved away, or destroyed. Only its address may be used.
  virtual void onMemberRemoved(KvSceneObject&) {}
  /// Reading has replaced all members and lights. The fields of a derived class are not read yet.
  virtual void onMembersRead() {}

  /// The member that the pointer names. When it has gone: the member or light of that name and class, else a new one of
  /// that name. `make` returns it as a std::unique_ptr.
  template <class T, class TMake>
  T& findOrMakeMember(KvObservablePointerWeak<T>& member, const QString& name, const TMake& make) {
    if (!isMember(member)) member = dynamic_cast<T*>(findMember(name));
    if (!member) {
      std::unique_ptr<T> made = make();
      made->SetName(name);
      member = &AppendItem(std::move(made));
    }
    return *member;
  }
  template <class T>
  T& findOrMakeMember(KvObservablePointerWeak<T>& member, const QString& name) {
    return findOrMakeMember(member, name, [] { return std::make_unique<T>(); });
  }
  /// False too for one that was moved to another group, perhaps of another scene.
  template <class T>
  bool isMember(const KvObservablePointerWeak<T>& object) const {
    return object && object->GetFather() == this;
  }
  /// The first member or light of that name, or null. Nested groups are not searched.
  KvSceneObject* findMember(const QString& name) const;

 private:
  friend class KvSceneGraph;  // reads its groups beside the scene
  friend class KvSceneObject;

  /// As if this group had read the record that the other one has read. That one stands in no scene, and is left empty.
  void takeOver(KvGroupObject& read);
  void append(std::unique_ptr<KvSceneObject> object);
  void link(KvSceneObject& object);
  void unlink(KvSceneObject& object);
  void forget(KvSceneObject& object);  ///< a member that is being destroyed
  void reorder(KvSceneObject& object, KvSceneObjectList::iterator before);
  void notifyRegrouped();

  KvSceneObjectList objects_;
  KvSceneObjectList lights_;
  KvNodePtr node_;
};
