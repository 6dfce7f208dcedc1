#pragma once

#include <memory>
#include <vector>

#include "view3d/csg/CSGPasses.h"
#include "view3d/render/Effect.h"

class KvEffectTransparencyDepthPeelingSRT;

/// Draws the part of space that lies inside all uncomplemented objects and outside all complemented ones, each surface
/// with the material of its own object. A KvCSGProduct owns one and keeps its lists.
///
/// The objects are borrowed and forgotten when they are destroyed; invisible ones do not count. They should be closed
/// and have no faces in one plane, and the eye must be outside of them. At most 31 are uncomplemented.
///
/// A product is opaque or translucent as a whole. To make it so, drawing changes the opacities of its objects'
/// properties for good. Under depth peeling with one target all surfaces of a translucent product are seen, under the
/// other renderers the nearest.
class KvEffectPhongCSG : public KvEffect {
 public:
  /// Shapes the product like any object, but its surface is shown only when it is effectively visible.
  struct SAuxiliaryObject {
    KvTriangulationObject* object = nullptr;
    bool isEffectivelyVisible = true;
  };

  static const CbRTTI RTTI;

  KvEffectPhongCSG();
  ~KvEffectPhongCSG() override;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// An object stands in one list only: adding it again moves it.
  void AddObject(KvTriangulationObject& object, bool complemented);
  void AddAuxiliaryObject(KvTriangulationObject& object, bool complemented, bool isEffectivelyVisible);
  void RemoveObject(KvTriangulationObject& object);
  void RemoveAllObjects();  ///< auxiliary ones too
  bool IsAdded(const KvSceneObject& object, bool complemented) const;
  bool IsAuxiliaryAdded(const KvSceneObject& object, bool complemented) const;
  std::vector<KvTriangulationObject*> GetObjectList(bool complemented) const;
  std::vector<SAuxiliaryObject> GetAuxiliaryObjList(bool complemented) const;

  /// How many layers of surfaces are looked at; of a translucent product at most 8.
  void SetMaxPasses(uint32_t count) { maxPasses_ = count; }
  uint32_t GetMaxPasses() const { return maxPasses_; }
  /// The product lies inside that many uncomplemented objects instead of all: 1 gives the surface of their union.
  void SetFixedNumberOfUncomplementedObjects(bool isFixed, uint32_t number);
  bool GetIsNumberOfUncomplementedObjectsFixed() const { return isNumberFixed_; }
  uint32_t GetFixedNumberOfUncomplementedObjects() const { return fixedNumber_; }
  /// Looks for holes in uncomplemented objects when they are added or initialised. The surface of an open one is shown
  /// wherever no complemented object reaches behind it.
  void SetAutoDetectOpenUncomplementedObjects(bool detect) { detectsOpenObjects_ = detect; }
  bool IsAutoDetectOpenUncomplementedObjectsSet() const { return detectsOpenObjects_; }
  /// Opaque objects of a translucent product get the mean opacity of the translucent ones instead of 0.99.
  void SetAutoAverageMaterialTransparency(bool average) { averagesOpacity_ = average; }
  /// Leaves the opacities in a translucent product alone; its opaque objects then do not count.
  void SetIgnoreAutoAverageMaterialTransparencyPropertyUpdates(bool ignore) { keepsOpacities_ = ignore; }
  /// Invisible complemented objects cut, too.
  void SetAutoAdjustVisibilityOfComplementedObjects(bool adjust) { hiddenObjectsCut_ = adjust; }
  bool IsAutoAdjustVisibilityOfComplementedObjectsSet() const { return hiddenObjectsCut_; }
  /// Which pass of the scene the next DrawShader belongs to.
  void SetTranparentPass(bool transparentPass) { transparentPass_ = transparentPass; }

  /// The uncomplemented objects decide, and the complemented ones when there are no others. Unless it is a query only,
  /// the opacities of the other objects are made to fit.
  void CheckVisibilityAndOpacityOfCSGProduct(bool& areAllInvisible, bool& areAllOpaque, bool isQueryOnly);

  int32_t Init(Graphics::CDevice& device) override;
  int32_t Release() override;
  void OnBeforeResizeBuffers(Graphics::CDevice&) override { Release(); }

  using KvEffect::DrawShader;
  /// Draws the product under the scene graph's current matrix. Object, attribute and property are not used.
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;

  void Update(KvObservable& sender, EMessage message, void* data) override;
  using KvEffect::Update;

 private:
  /// An object that is visible and has another opacity while the product is drawn.
  struct SBackupObjectVisibilityAndTransparency {
    KvTriangulationObject* object;
    bool wasVisible;
    float ownOpacity, opacityWhileDrawing;
  };

  void add(const SCSGMember& member);
  bool holds(const KvSceneObject& object, bool complemented, bool auxiliary) const;
  void checkWhetherOpen(const SCSGMember& member);
  void addAuxiliaryClipPatches();
  void fitCuttersTo(float opacity, bool isOpaque);
  void makeTranslucent(KvTriangulationObject& object, float opacity) const;
  KvCSGPasses::SProduct describeProduct() const;
  bool areThereOtherTranslucentProducts() const;
  void drawTranslucent(Graphics::CDevice& device, KvCSGPasses& passes);
  void joinPeeling(Graphics::CDevice& device, KvCSGPasses& passes, KvEffectTransparencyDepthPeelingSRT& peeling);
  void releaseResource();

  std::vector<SCSGMember> members_;
  std::vector<SBackupObjectVisibilityAndTransparency> backups_;
  std::shared_ptr<KvEffectPhongCSGSharedResource> resource_;
  uint32_t maxPasses_ = 10;
  uint32_t fixedNumber_ = 0;
  bool isNumberFixed_ = false;
  bool detectsOpenObjects_ = false;
  bool hasOpenObjects_ = false;
  bool averagesOpacity_ = false;
  bool keepsOpacities_ = false;
  bool hiddenObjectsCut_ = false;
  bool transparentPass_ = false;
};
