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
    return *this;
  }
  void Clear() { *this = Geometry::CTriangulation(); }

  const std::optional<CStateHash>& GetInputs() const { return inputs_; }
  /// Declares the mesh to be what these inputs give.
  void SetInputs(const CStateHash& inputs) { inputs_ = inputs; }

 private:
  std::optional<CStateHash> inputs_;
};
