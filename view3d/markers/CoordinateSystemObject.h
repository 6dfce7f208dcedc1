#pragma once

#include <QString>
#include <array>
#include <map>
#include <string>

#include "foundation/base/Color.h"
#include "foundation/shapes/Primitive.h"
#include "view3d/markers/LabelObject.h"
#include "view3d/objects/GlyphObject.h"
#include "view3d/scenegraph/GroupObject.h"

/// Shows named matrices as arrows along their axes, with a label at each origin. The arrows of one axis are the glyphs
/// of one member, "Axis-0" to "Axis-2". The object's own transformation is not stored.
class KvCoordinateSystemObject : public KvGroupObject {
 public:
  enum EFlags : uint32_t { eF_AxisX = 1, eF_AxisY = 2, eF_AxisZ = 4, eF_AllAxes = 7 };

  struct SAxisConfiguration {
    KvColorRGBA color = KvColorRGBA::c_RED;
    float scale = 1;      ///< without auto size an arrow is that many times as long as its axis
    float autoSize = 80;  ///< with it, that many pixels
    bool isAutoSizeEnabled = true;
    Geometry::KvArrowConfiguration arrow = {};  ///< stored only
  };

  static constexpr uint32_t c_uiAxesCount = 3;
  static constexpr KvColorRGBA c_colors[c_uiAxesCount] = {KvColorRGBA::c_RED, KvColorRGBA::c_GREEN,
                                                          KvColorRGBA::c_BLUE};
  static constexpr KvColorRGBA c_colorNonRigidTransform = KvColorRGBA::c_BLACK;
  static const CbRTTI RTTI;

  KvCoordinateSystemObject() : KvCoordinateSystemObject(eF_AllAxes, {}) {}
  /// With the axes that the flags name, in the colours of c_colors.
  KvCoordinateSystemObject(uint32_t flags, const SAxisConfiguration& configuration);
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Adds or changes a system. One that has no label yet gets its name.
  void SetCoordinateSystem(const std::string& name, const CbMatrix4Rf& matrix);
  void SetCoordinateSystem(const std::string& name, const CbMatrix4Rf& matrix, const QString& label);
  /// The identity for an unknown name.
  CbMatrix4Rf GetCoordinateSystem(const std::string& name) const;
  void SetLabel(const std::string& name, const QString& label);

  /// Axes that are not shown are passed over. With axis colours, those of c_colors replace that of the configuration.
  void SetAxisConfiguration(const SAxisConfiguration& configuration, bool useAxisColors);
  void SetAxisConfiguration(uint32_t axis, const SAxisConfiguration& configuration, bool useAxisColor);

  /// Whether the labels follow changes.
  void EnableCoordinateSystemLabels(bool enable) { areLabelsEnabled_ = enable; }
  /// Whether systems that are set from now on are black when they scale, shear or mirror.
  void EnableMarkNonRigidTransforms(bool enable) { marksNonRigid_ = enable; }

  int32_t Init(Graphics::CDevice& device) override;
  void Update() override;
  using KvGroupObject::Update;

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  void onMemberRemoved(KvSceneObject& member) override;

 private:
  struct SAxis {
    SAxisConfiguration configuration;
    KvObservablePointerWeak<KvGlyphObject> arrows;
  };
  struct SCoordSys {
    CbMatrix4Rf matrix;
    QString label;
    std::array<KvGlyph*, c_uiAxesCount> glyphs{};  // of the axes' members
  };

  void setupAxis(uint32_t axis, const SAxisConfiguration& configuration, bool visible);
  void applyAxisConfig(uint32_t axis);
  void placeArrow(SCoordSys& system, uint32_t axis);
  void updateCoordinateSystem(SCoordSys& system);
  void invalidateLabels();

  std::array<SAxis, c_uiAxesCount> axes_;
  std::map<std::string, SCoordSys> systems_;
  KvObservablePointerWeak<KvLabelObject> labels_;
  bool marksNonRigid_ = true, areLabelsEnabled_ = true, areLabelsStale_ = true;
};
