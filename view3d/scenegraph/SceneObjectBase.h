#pragma once

#include <cstdint>
#include <vector>

#include "foundation/base/ClassName.h"
#include "foundation/base/Observable.h"
#include "foundation/base/RTTI.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;
class KvSceneGraph;

namespace Graphics {
class CDevice;
}

// Results of drawing and preparing: 0 done, 1 not done but no reason to stop, negative ends the pass.
inline constexpr int32_t E_FAIL = static_cast<int32_t>(0x80004005);
inline constexpr int32_t E_OUTOFMEMORY = static_cast<int32_t>(0x8007000E);

/// What 3D objects and overlay controls have in common: a name, whether they are shown and can be picked, and the
/// order of calls by which a scene prepares, draws and releases them.
///
/// A container calls Init while GetForceInit is true, then for every picture BeginDraw, Draw (not after a failed
/// BeginDraw) and always EndDraw; DrawAll does these three.
class KvSceneObjectBase : public CbIClassName, public KvObservable, public KvObserver, public IObject {
 public:
  enum class EPickability : uint32_t { None = 0, FrontFaces = 1, BackFaces = 2, All = 3 };

  static const CbRTTI RTTI;

  KvSceneObjectBase() = default;
  KvSceneObjectBase(const KvSceneObjectBase&) = delete;
  KvSceneObjectBase& operator=(const KvSceneObjectBase&) = delete;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Message Changed with the object as data, to the scene graph's observers and to its own.
  void SetName(const QString& name) override;

  KvSceneGraph* GetSceneGraph() const { return sceneGraph_; }
  virtual void SetSceneGraph(KvSceneGraph* graph);

  virtual int32_t Init(Graphics::CDevice& device);
  /// Calls Init if that is due, also when another device was the last to draw the object. For whoever draws objects
  /// that may stand in another scene, or in none. 0 when nothing is due, else the result of Init.
  int32_t EnsureInit(Graphics::CDevice& device);
  virtual int32_t BeginDraw(Graphics::CDevice&) { return 0; }
  virtual int32_t Draw(Graphics::CDevice&, bool /*transparentPass*/) { return 0; }
  virtual int32_t EndDraw(Graphics::CDevice&) { return 0; }
  int32_t DrawAll(Graphics::CDevice& device, bool transparentPass);
  virtual void OnBeforeResizeBuffers(Graphics::CDevice& device);
  /// Gives up what Init made; the next picture calls Init again.
  virtual int32_t Release();

  virtual bool IsEmpty() const { return false; }
  virtual bool HasVertexColors() const { return false; }

  virtual void SetVisible(bool visible);  ///< message Visibility when it changed
  bool IsVisible() const { return visible_; }

  void SetPickable(bool pickable);  ///< message SubObjectChanged
  bool IsPickable() const { return pickability_ != EPickability::None; }
  void SetPickability(EPickability pickability) { pickability_ = pickability; }
  EPickability GetPickability() const { return pickability_; }

  virtual void SetForceInit(bool force) { forceInit_ = force; }
  virtual bool GetForceInit() const { return forceInit_; }

  virtual void InvalidateBounds() {}
  /// To be called after the object's data changed: it is built anew for the next picture. Message Changed.
  virtual void Update();
  using KvObserver::Update;

  virtual void Serialize(CbStreamWriteBinary& stream) const;
  virtual void Serialize(CbStreamReadBinary& stream);

 protected:
  /// For an effect or texture that the object owns, as a data member or through one. The part stands in no group and is
  /// not stored; until it is destroyed it gets the object's SetSceneGraph, OnBeforeResizeBuffers and Release. Effects
  /// initialise themselves when they draw; other parts are initialised by their owner.
  void addOwnedPart(KvSceneObjectBase& part);

  bool visible_ = true;

 private:
  EPickability pickability_ = EPickability::All;
  KvSceneGraph* sceneGraph_ = nullptr;
  bool forceInit_ = true;
  uint64_t deviceId_ = 0;  // of the device that Init was last called with
  std::vector<KvObservablePointerWeak<KvSceneObjectBase>> ownedParts_;
};
