#pragma once

#include <map>

#include "view3d/scenegraph/SceneObject.h"

/// Lets objects be measured or drawn as if a part of the scene had stayed where it was.
///
/// An object's entry freezes the world transformation of a reference: an ancestor, or any other object. From then on
/// the object follows only its moves relative to that reference. Entries go by the object's address and outlive it.
class KvVisualTransforms {
 public:
  using Reference = KvObservablePointerWeak<KvSceneObject>;
  using LevelMap = std::map<const KvSceneObject*, uint32_t>;
  using ReferenceMap = std::map<const KvSceneObject*, Reference>;

  KvVisualTransforms() = default;
  explicit KvVisualTransforms(const LevelMap& levels) { Update(levels); }
  explicit KvVisualTransforms(const ReferenceMap& references) { Update(references); }

  /// These add entries. They ignore null objects and those that have one already.
  ///
  /// The reference is that many levels up: 0 is the object itself, 1 its father. Beyond the topmost group is the world.
  void Update(const KvSceneObject* object, uint32_t levels);
  /// Without a reference nothing is frozen. One that is destroyed later counts as standing at the origin.
  void Update(const KvSceneObject* object, const Reference& reference);
  void Update(const LevelMap& levels);
  void Update(const ReferenceMap& references);
  /// Takes over the other's entries as they are, also in place of its own.
  void Update(const KvVisualTransforms& other);
  void RemoveAll() { entries_.clear(); }

  /// By the entry of `other` if that is given, else by the object's own. Without an entry: where the object really is.
  CbMatrix4Rf ComputeCoordTransformLocalToWorld(const KvSceneObject& object,
                                                const KvSceneObject* other = nullptr) const;
  /// The same with transforms that may be missing. Then `full` freezes everything: the result is the identity.
  static CbMatrix4Rf ComputeCoordTransformLocalToWorld(const KvSceneObject& object,
                                                       const KvVisualTransforms* transforms, bool full,
                                                       const KvSceneObject* other = nullptr);

 private:
  struct SData {
    bool isByLevels;
    uint32_t levels;
    Reference reference;
    CbMatrix4Rf visualToWorld;
  };

  static CbMatrix4Rf computeCoordTransformLocalToVisual(const KvSceneObject& object, const SData& entry);

  std::map<const KvSceneObject*, SData> entries_;
};
