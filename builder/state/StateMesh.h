#pragma once

#include <optional>

#include "builder/framework/StateClass.h"
#include "foundation/shapes/Triangulation.h"

/// A mesh in the state. It is never edited, only replaced, so copies of the state, the views and the simulation share
/// it, also across threads. Every replacement counts as a change, even that of an empty mesh by an empty one.
class CStateMesh : public CStateAtom<std::shared_ptr<const Geometry::CTriangulation>> {
 public:
  explicit CStateMesh(CStateClass* owner) : CStateAtom(owner, std::make_shared<const Geometry::CTriangulation>()) {}

  CStateMesh& operator=(const CStateMesh&) = default;
  CStateMesh& operator=(Geometry::CTriangulation mesh) {
    Modify() = std::make_shared<const Geometry::CTriangulation>(std::move(mesh));
    return *this;
  }
  void Clear() { *this = Geometry::CTriangulation(); }

  const Geometry::CTriangulation& operator*() const { return *Get(); }
  const Geometry::CTriangulation* operator->() const { return Get().get(); }
  const std::shared_ptr<const Geometry::CTriangulation>& Share() const { return Get(); }

  /// In cubic millimetres; 0 for an open mesh.
  float ComputeVolume() const;
};

/// A mesh that follows from other data. It remembers the hash of what it was computed from, and forgets it when it is
/// replaced by other means.
class CDerivedMesh : public CStateMesh {
 public:
  using CStateMesh::CStateMesh;

  CDerivedMesh& operator=(const CDerivedMesh&) = default;
  CDerivedMesh& operator=(Geometry::CTriangulation mesh) {
    CStateMesh::operator=(std::move(mesh));
    inputs_.reset();
    isAdopted_ = false;
    return *this;
  }
  void Clear() { *this = Geometry::CTriangulation(); }

  void SetComputed(Geometry::CTriangulation mesh, const CStateHash& inputs) {
    *this = std::move(mesh);
    inputs_ = inputs;
  }
  /// Takes a mesh that fits the inputs as they stand now: one that was stored with them, or made by hand.
  void Adopt(Geometry::CTriangulation mesh) {
    *this = std::move(mesh);
    isAdopted_ = true;
  }
  /// An adopted mesh fits the first inputs that it is asked about.
  bool IsComputedFrom(const CStateHash& inputs) {
    if (isAdopted_) inputs_ = inputs;
    isAdopted_ = false;
    return inputs_ == inputs;
  }

 private:
  std::optional<CStateHash> inputs_;
  bool isAdopted_ = false;
};
