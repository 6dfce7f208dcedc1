#pragma once

#include <array>
#include <memory>
#include <vector>

#include "foundation/base/Color.h"
#include "view3d/effects/EffectPhong.h"

class KvColorMapTextureObject;
class KvColorTable;
class KvTriangulationObject;

/// Shows the undercuts of a model: the parts that are hidden when it is seen from a direction.
class KvEffectPhongUndercut : public KvEffectPhong {
 public:
  enum class ETechnique : uint32_t {
    Culling = 0,                  ///< the faces that look away from the eye, through everything
    DirectionalCulling = 1,       ///< the faces whose normals point along neither direction
    DirectionalCullingOnTop = 2,  ///< the same, through everything
    Precalculated = 3,            ///< the first texture coordinate of the vertices, in the colours of a table
  };

  static const CbRTTI RTTI;

  KvEffectPhongUndercut();
  ~KvEffectPhongUndercut() override;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetTechniqueActive(ETechnique technique) { technique_ = technique; }
  /// Direction 0 or 1, in the drawn object's space; a zero one culls nothing. At first (0, 0, 1) and zero.
  void SetDirection(uint32_t index, const CbVector3f& direction) { directions_.at(index) = direction; }
  /// Only kept for the effect's users.
  void SetCriticalColor(KvColorRGBA color) { criticalColor_ = color; }
  KvColorRGBA GetCriticalColor() const { return criticalColor_; }

  /// Values whose colour has no alpha are not drawn. Without a table, 0 to 0.5 is green and all above it red.
  void SetColorTable(std::shared_ptr<KvColorTable> table, bool borderTexels);
  std::shared_ptr<KvColorTable> GetColorTable() const;
  /// The table's share of the colour; the rest is the object's own.
  void SetPrecalculatedColorRatio(float ratio) { colorRatio_ = ratio; }
  /// Within the range, the colour runs from the object's own at 0 to green at its end instead. -1 switches it off.
  void SetUndercutRangeForObjectMaterialBlending(const CbVector2f& range) { blendingRange_ = range; }
  const CbVector2f& GetUndercutRangeForObjectMaterialBlending() const { return blendingRange_; }

  /// A list for the effect's users, which drawing does not read. Objects leave it when they are destroyed.
  void AddTriangulationObject(KvTriangulationObject& object);
  void AddTriangulationObjectList(const std::vector<KvTriangulationObject*>& objects);
  void RemoveTriangulationObject(const KvTriangulationObject& object);
  void RemoveAllTriangulationObjects() { objects_.clear(); }
  bool IsObjectListEmpty() const;

  bool ShowsBackFaces() const override { return true; }
  using KvEffectPhong::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;

 protected:
  std::string getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const override;
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;

 private:
  bool cullsByDirection() const;

  ETechnique technique_ = ETechnique::Culling;
  std::array<CbVector3f, 2> directions_{{{0, 0, 1}, {0, 0, 0}}};
  KvColorRGBA criticalColor_ = KvColorRGBA::c_WHITE;
  std::unique_ptr<KvColorMapTextureObject> colorMap_;
  float colorRatio_ = 0.7f;
  CbVector2f blendingRange_{-1, -1};
  std::vector<KvObservablePointerWeak<KvTriangulationObject>> objects_;
};
