#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "view3d/textures/Texture2DObject.h"

class KvSceneControl;

namespace Graphics {
class CDepthStencil;
}

/// Draws chosen objects into a render-target texture, through a camera of its own that frames them. It does so when the
/// scene draws it, and is not seen itself.
///
///     auto& texture = graph.AppendViewItem(std::make_unique<KvTexture2DObject>(200, 200, EFormat::Color,
///     EUsage::RenderTarget)); graph.AppendViewItem(std::make_unique<KvRenderSceneObjectToTexture>(model, texture));
///     scene.Render();
///     texture.GetTexels().save("model.png");
///
/// The objects must belong to a scene graph. They stand where they stand in it, in its light, but are not clipped, and
/// transparent ones are blended in their own order. Whatever is changed on them for the picture is undone afterwards,
/// also when drawing throws. The texture and all lists are borrowed: whoever destroys an object or a control takes it
/// out of the list that was given.
class KvRenderSceneObjectToTexture : public KvSceneObject {
 public:
  /// For the objects at the same places of their list. Materials and visibilities count only when there are exactly as
  /// many as objects.
  struct SOverrides {
    const std::vector<CbMatrix4Rf>* transformations = nullptr;  ///< applied after the object's own
    const std::vector<const KvMaterial*>* materials = nullptr;  ///< see SetUseShaderAndProperties; null: its own
    const std::vector<bool>* visibilities = nullptr;            ///< once used, they switch SetIgnoreVisibility off
  };

  static const CbRTTI RTTI;

  explicit KvRenderSceneObjectToTexture(KvTexture2DObject& texture);
  KvRenderSceneObjectToTexture(KvSceneObject& object, KvTexture2DObject& texture);
  KvRenderSceneObjectToTexture(KvSceneObjectList& objects, KvTexture2DObject& texture);
  KvRenderSceneObjectToTexture(KvSceneObjectList& objects, KvTexture2DObject& texture, const SOverrides& overrides);
  /// The controls are drawn over the objects.
  KvRenderSceneObjectToTexture(KvSceneObjectList& objects, const std::vector<KvSceneControl*>& controls,
                               KvTexture2DObject& texture);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Makes it the only one of the list, until it is destroyed, and has the texture drawn anew. Null empties the list.
  void SetSceneObject(KvSceneObject* object);

  // None of these has the texture drawn anew; Update does

  void SetDrawOnce(bool once) { drawOnce_ = once; }  ///< true at first; else in every frame
  void SetBackgroundColor(KvColorRGBA color) { backgroundColor_ = color; }
  void SetGradient(KvColorRGBA top, KvColorRGBA bottom) { gradient_ = {top, bottom}; }
  void SetCameraEye(const CbVector3f& direction) { eye_ = direction; }  ///< from the objects to the eye
  void SetCameraUp(const CbVector3f& up) { up_ = up; }
  void SetLookAtFree(float border) { border_ = border; }  ///< see KvCamera::LookAt
  /// Draws the listed objects without their own transformations.
  void SetIgnoreTransformation(bool ignore) { ignoreTransformation_ = ignore; }
  void SetIgnoreTransparency(bool ignore) { ignoreTransparency_ = ignore; }  ///< draws everything opaque
  /// Draws invisible objects too, and the invisible members of groups. True at first. Those of a CSG product are always
  /// shown.
  void SetIgnoreVisibility(bool ignore) { ignoreVisibility_ = ignore; }
  void SetIgnoreVisibilityAttributes(bool ignore) { ignoreAttributeVisibility_ = ignore; }
  void SetSceneObjectVisibilities(const std::vector<bool>* visibilities) { overrides_.visibilities = visibilities; }
  void SetUseShaderAndProperties(bool use) { useMaterials_ = use; }  ///< whether the overriding materials count

  /// Where a point of the world is in the texture: x and y from 0 to 1, z the depth.
  CbVector3f GetDeviceCoordinates(const CbVector3f& point);
  bool IsRendering() const { return isRendering_; }

  /// 1 when the device cannot make the depth buffer; nothing is drawn then.
  int32_t Init(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  void OnBeforeResizeBuffers(Graphics::CDevice&) override { isDrawn_ = false; }
  int32_t Release() override;

  void Update(KvObservable& sender, EMessage message, void* data) override;
  using KvSceneObject::Update;

 protected:
  virtual void setCameraParameters(KvCamera& camera);
  /// Before the texture is bound, after each pass over the objects, and when the scene's targets are bound again.
  virtual void onPrepare(Graphics::CDevice&) {}
  virtual void onRender(Graphics::CDevice&, bool /*transparentPass*/) {}
  virtual void onFinalize(Graphics::CDevice&) {}
  virtual bool isSceneObjectEnabled(const KvSceneObject&) const { return true; }
  /// From its BeginDraw to its EndDraw, under the world matrix of its father.
  virtual void drawSceneObject(Graphics::CDevice& device, KvSceneObject& object, bool transparentPass);

  /// The texture's picture. With a file name it is also saved; CbException when that fails.
  QImage copyTextureToBitmap(const QString& fileName = {},
                             Graphics::EImageFileFormat format = Graphics::EImageFileFormat::Png) const;

 private:
  class CChanges;
  struct SGradient {
    KvColorRGBA top, bottom;
  };

  bool prepareTargets(Graphics::CDevice& device);
  void preProcess(CChanges& changes);
  void prepareObject(KvSceneObject& object, CChanges& changes, bool makeVisible) const;
  /// Both return false when an object is missing from the picture, as it is while a worker holds its data.
  bool render(Graphics::CDevice& device, CChanges& changes);
  bool drawObjects(Graphics::CDevice& device, bool transparentPass);
  void drawGradient(Graphics::CDevice& device);
  void drawControls(Graphics::CDevice& device, CChanges& changes);

  KvSceneObjectList ownObjects_;
  KvSceneObjectList& objects_;
  const std::vector<KvSceneControl*>* controls_ = nullptr;
  SOverrides overrides_;
  KvObservablePointerWeak<KvTexture2DObject> texture_;
  std::shared_ptr<Graphics::CDepthStencil> depthStencil_;
  std::weak_ptr<Graphics::CTexture2D> drawnTexture_;  // a texture that was made anew is empty
  KvColorRGBA backgroundColor_ = KvColorRGBA::c_LIGHTSKYBLUE;
  std::optional<SGradient> gradient_;
  CbVector3f eye_{0, 0, 1}, up_{1, 0, 0};
  float border_ = -0.2f;
  bool isDrawn_ = false, isRendering_ = false, drawOnce_ = true;
  bool ignoreTransformation_ = false, ignoreTransparency_ = false;
  bool ignoreVisibility_ = true, ignoreAttributeVisibility_ = false;
  bool useMaterials_ = false;
};
