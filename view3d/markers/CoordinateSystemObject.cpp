#include "view3d/markers/CoordinateSystemObject.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/base/ColorMap.h"
#include "foundation/base/Exception.h"
#include "foundation/base/StreamChecks.h"
#include "foundation/base/Text.h"
#include "foundation/math/RigidTransform.h"
#include "view3d/markers/MarkerProperties.h"
#include "view3d/render/Material.h"

const CbRTTI KvCoordinateSystemObject::RTTI{
    "KvCoordinateSystemObject", {&KvGroupObject::RTTI}, CreateObject<KvCoordinateSystemObject>};

namespace {

constexpr uint32_t c_nonRigidAttribute = 1;
constexpr const char* c_labelsName = "KvLabelObject";

KvColorRGBA Lighten(KvColorRGBA color) {
  constexpr float c_factor = 1.3f;
  KvColorHSLA lighter = KvColorHSLA::FromRGBA(color);
  lighter.lightness = std::min(lighter.lightness * c_factor, 1.0f);
  return lighter.ToRGBA();
}

constexpr const char* c_notFinite = "A coordinate system holds a number that is not finite.";

}  // namespace

KvCoordinateSystemObject::KvCoordinateSystemObject(uint32_t flags, const SAxisConfiguration& configuration) {
  for (uint32_t axis = 0; axis < c_uiAxesCount; ++axis) {
    SAxisConfiguration own = configuration;
    own.color = c_colors[axis];
    if (flags & (1u << axis)) setupAxis(axis, own, true);
  }
  findOrMakeMember(labels_, c_labelsName);
}

// Axes

void KvCoordinateSystemObject::setupAxis(uint32_t axis, const SAxisConfiguration& configuration, bool visible) {
  findOrMakeMember(axes_[axis].arrows, Text("Axis-%i", axis), [] {
    return std::make_unique<KvGlyphObject>(Geometry::EPrimitiveType::Arrow);
  }).SetVisible(visible);
  SetAxisConfiguration(axis, configuration, false);
}

void KvCoordinateSystemObject::SetAxisConfiguration(const SAxisConfiguration& configuration, bool useAxisColors) {
  for (uint32_t axis = 0; axis < c_uiAxesCount; ++axis) SetAxisConfiguration(axis, configuration, useAxisColors);
}

void KvCoordinateSystemObject::SetAxisConfiguration(uint32_t axis, const SAxisConfiguration& configuration,
                                                    bool useAxisColor) {
  if (axis >= c_uiAxesCount || !axes_[axis].arrows) return;
  axes_[axis].configuration = configuration;
  if (useAxisColor) axes_[axis].configuration.color = c_colors[axis];
  applyAxisConfig(axis);
}

void KvCoordinateSystemObject::applyAxisConfig(uint32_t axis) {
  const SAxisConfiguration& configuration = axes_[axis].configuration;
  KvGlyphObject& arrows = *axes_[axis].arrows;
  arrows.SetAutoSize(configuration.autoSize);
  arrows.EnableAutoSize(configuration.isAutoSizeEnabled);
  GetPhongProperty(arrows).SetColorDiffuse(configuration.color);
  GetPhongProperty(arrows, eOS_Selected).SetColorDiffuse(Lighten(configuration.color));
  arrows.GetMaterial(eOS_Normal).SetProperty(c_nonRigidAttribute, MakeDiffuseProperty(c_colorNonRigidTransform));
  for (auto& [name, system] : systems_) placeArrow(system, axis);
}

void KvCoordinateSystemObject::onMemberRemoved(KvSceneObject& member) {
  for (uint32_t axis = 0; axis < c_uiAxesCount; ++axis) {
    auto& arrows = axes_[axis].arrows;
    if (arrows && arrows.Get() != &member) continue;  // that of a destroyed member is null already
    arrows = nullptr;
    for (auto& [name, system] : systems_) system.glyphs[axis] = nullptr;
  }
}

// Systems

void KvCoordinateSystemObject::SetCoordinateSystem(const std::string& name, const CbMatrix4Rf& matrix) {
  const QString label = systems_[name].label;
  SetCoordinateSystem(name, matrix, label.isEmpty() ? QString::fromStdString(name) : label);
}

void KvCoordinateSystemObject::SetCoordinateSystem(const std::string& name, const CbMatrix4Rf& matrix,
                                                   const QString& label) {
  SCoordSys& system = systems_[name];
  system.matrix = matrix;
  system.label = label;
  updateCoordinateSystem(system);
  invalidateLabels();
}

CbMatrix4Rf KvCoordinateSystemObject::GetCoordinateSystem(const std::string& name) const {
  const auto found = systems_.find(name);
  return found == systems_.end() ? CbMatrix4Rf() : found->second.matrix;
}

void KvCoordinateSystemObject::SetLabel(const std::string& name, const QString& label) {
  const auto found = systems_.find(name);
  if (found == systems_.end()) return;
  found->second.label = label;
  invalidateLabels();
}

void KvCoordinateSystemObject::placeArrow(SCoordSys& system, uint32_t axis) {
  KvGlyph*& glyph = system.glyphs[axis];
  if (!glyph) glyph = &axes_[axis].arrows->AddGlyphInstance(KvGlyph());
  const CbVector3f vector = system.matrix.GetRow(int(axis)), direction = vector.GetNormalized();
  glyph->SetVisible(direction != CbVector3f{});
  CbMatrix4Rf placement;
  if (glyph->IsVisible()) {
    // Each arrow is scaled by itself: scaling their object would move them away from their origins.
    const float length = vector.Length() * axes_[axis].configuration.scale;
    placement =
        CbMatrix4Rf::CreateScaling({length, length, length}) * CbMatrix4Rf::CreateRotationFromTo({0, 0, 1}, direction);
  }
  placement.SetRow(3, system.matrix.GetTranslation());
  glyph->SetTransformationMatrix(placement);
}

void KvCoordinateSystemObject::updateCoordinateSystem(SCoordSys& system) {
  const bool isMarked = marksNonRigid_ && !IsRigidTransform(system.matrix);
  for (uint32_t axis = 0; axis < c_uiAxesCount; ++axis) {
    if (!axes_[axis].arrows) continue;
    placeArrow(system, axis);
    system.glyphs[axis]->SetAttribute(isMarked ? c_nonRigidAttribute : 0);
  }
}

void KvCoordinateSystemObject::invalidateLabels() {
  areLabelsStale_ = true;
  SetForceInit(true);
}

int32_t KvCoordinateSystemObject::Init(Graphics::CDevice& device) {
  if (areLabelsEnabled_ && areLabelsStale_ && labels_) {
    std::vector<CbVector3f> origins;
    std::vector<QString> texts;
    for (const auto& [name, system] : systems_) {
      origins.push_back(system.matrix.GetTranslation());
      texts.push_back(system.label);
    }
    labels_->SetLabels(std::move(origins), std::move(texts));
    areLabelsStale_ = false;
  }
  return KvGroupObject::Init(device);
}

void KvCoordinateSystemObject::Update() {
  for (KvSceneObject* member : GetObjectList()) member->Update();
}

// Records

void KvCoordinateSystemObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.Write(GetName());
  stream.Write(marksNonRigid_);
  stream.Write(bool(labels_));
  for (const auto& [configuration, arrows] : axes_) {
    stream.WriteVersion(0);
    stream.Write(configuration.color.value);
    stream.Write(configuration.scale);
    stream.Write(configuration.autoSize);
    stream.Write(configuration.isAutoSizeEnabled);
    configuration.arrow.Serialize(stream);
    stream.Write(arrows && arrows->IsVisible());  // reading makes the missing ones, hidden
  }
  stream.WriteVersion(0);
  stream.Write(static_cast<uint32_t>(systems_.size()));
  for (const auto& [name, system] : systems_) {
    stream.Write(name);
    stream.WriteVersion(0);
    stream.WriteVersion(1);  // of the matrix
    stream.Write(system.matrix);
    stream.Write(system.label);
  }
}

void KvCoordinateSystemObject::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  SetName(stream.Read<QString>());
  marksNonRigid_ = stream.Read<bool>();
  areLabelsEnabled_ = stream.Read<bool>();
  if (areLabelsEnabled_) {
    findOrMakeMember(labels_, c_labelsName);
  } else if (labels_) {
    RemoveItem(*labels_);
  }

  systems_.clear();
  invalidateLabels();
  for (SAxis& axis : axes_) {
    if (axis.arrows) axis.arrows->RemoveAllGlyphInstances();
  }
  for (uint32_t axis = 0; axis < c_uiAxesCount; ++axis) {
    stream.ReadAndCompareVersion(0);
    SAxisConfiguration configuration;
    configuration.color = {stream.Read<uint32_t>()};
    configuration.scale = ReadFinite(stream, c_notFinite);
    configuration.autoSize = ReadFinite(stream, c_notFinite);
    configuration.isAutoSizeEnabled = stream.Read<bool>();
    configuration.arrow.Serialize(stream);
    setupAxis(axis, configuration, stream.Read<bool>());
  }

  stream.ReadAndCompareVersion(0);
  for (auto count = stream.Read<uint32_t>(); count > 0; --count) {
    const auto name = stream.Read<std::string>();
    stream.ReadAndCompareVersion(0);
    stream.ReadAndCompareVersion(1);
    CbMatrix4Rf matrix;
    for (auto& row : matrix.m) {
      for (float& element : row) element = ReadFinite(stream, c_notFinite);
    }
    SetCoordinateSystem(name, matrix, stream.Read<QString>());
  }
}
