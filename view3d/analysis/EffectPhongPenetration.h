#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "foundation/base/Color.h"
#include "foundation/shapes/Plane.h"
#include "view3d/effects/EffectPhong.h"

class KvPropertyPhong;
class KvRenderStates;
class KvTriangulationObject;

/// Marks in a colour of its own what of an object lies inside other, closed objects (mode Inside) or outside of them
/// (mode Outside). The camera may stand inside them too.
class KvEffectPhongPenetration : public KvEffectPhong {
 public:
  /// The numbers of the modes: 0 draws the object as it is and its inner parts in the penetration colour, 1 draws all
  /// in the penetration colour and its inner parts as they are.
  enum class EPenetrationMode : uint32_t { Inside = 0, Outside = 1 };
  /// Which faces of the volumes the stencil counts. The results differ only for open surfaces, and with the eye inside.
  enum class EStencilMode : uint32_t {
    DepthPass = 0,  ///< those in front of the object: needs no far side, but is wrong with the eye inside a volume
    DepthFail = 1,  ///< those behind it: needs no near side; the default
  };

  static const CbRTTI RTTI;

  KvEffectPhongPenetration();
  ~KvEffectPhongPenetration() override;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The penetrating objects are borrowed and forgotten when they are destroyed. Without a list of attributes all of
  /// the object counts; registering it twice changes nothing.
  void AddPenetratingObject(KvTriangulationObject& object, const std::vector<uint32_t>* attributes = nullptr);
  void AddPenetratingObjectList(const std::vector<KvTriangulationObject*>& objects);
  void RemovePenetratingObject(KvTriangulationObject& object);
  void RemoveAllPenetratingObjects();
  bool ExistsPenetratingObject(const KvTriangulationObject& object) const;
  bool IsPenetratingObjectListEmpty() const { return penetrating_.empty(); }

  /// Draws the object's normal look in place of this effect. Borrowed; may be null.
  void SetAdditionalEffect(KvEffectPhong* effect);
  KvEffectPhong* GetAdditionalEffect() const { return additionalEffect_; }

  void SetPenetrationColor(KvColorRGBA color) { color_ = color; }
  void SetPenetrationColorEmissive(KvColorRGBA color) { emissive_ = color; }
  void SetPenetrationMode(EPenetrationMode mode) { mode_ = mode; }
  void SetStencilMode(EStencilMode mode) { stencilMode_ = mode; }
  /// Whether transparent objects are drawn without any marks. One that crosses a volume's surface never has any under
  /// the weighted-average and linked-list renderers, which do not draw its layers one by one.
  void SetIgnorePenetrationTransparentMode(bool ignore) { ignoreTransparent_ = ignore; }
  bool GetIgnorePenetrationTransparentMode() const { return ignoreTransparent_; }

  using KvEffectPhong::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;
  /// The first property is for the additional effect, the second one for this effect.
  virtual void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                          KvShaderProperty* property, KvShaderProperty* ownProperty);

  void Update(KvObservable& observable, EMessage message, void* data) override;
  using KvEffectPhong::Update;

 protected:
  enum class EStep : uint32_t {
    DrawObject = 0,    ///< all of it, and its stencil count becomes 0
    CountVolumes = 1,  ///< the stencil counts the volumes around each point of the object
    DrawInside = 2,    ///< the object again, where the count is 1
  };

  virtual void enableRenderStates(Graphics::CDevice& device, KvRenderStates& states, uint32_t stencilReference,
                                  EStep step);
  std::string getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const override;

 private:
  struct SVolume {
    void UpdatePlanes();

    KvTriangulationObject* object = nullptr;
    std::vector<uint32_t> attributes;  // empty: all of it
    std::vector<KvPlane> planes;       // of its triangles; none when there are too many or the surface has holes
    uint64_t revision = 0;             // of the triangulation that they were made from
  };

  void drawNormal(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute, KvShaderProperty* property);
  void drawMarked(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  const KvPropertyPhong& property);
  void drawPenetratingObjects(Graphics::CDevice& device);
  /// Whether all of the object lies inside exactly one volume; nothing when only the pixels can tell.
  std::optional<bool> findPlace(KvSceneObject& object);

  KvColorRGBA color_ = KvColorRGBA::c_RED, emissive_ = KvColorRGBA::c_BLACK;
  std::vector<SVolume> penetrating_;
  KvEffectPhong* additionalEffect_ = nullptr;
  EPenetrationMode mode_ = EPenetrationMode::Inside;
  EStencilMode stencilMode_ = EStencilMode::DepthFail;
  bool ignoreTransparent_ = false;
};
