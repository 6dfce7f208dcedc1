#include "view3d/analysis/EffectPhongUndercut.h"

#include <algorithm>
#include <utility>

#include "foundation/base/ColorMap.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Resources.h"
#include "foundation/graphics/StateDescriptions.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Constants.h"
#include "view3d/textures/ColorMapTextureObject.h"

const CbRTTI KvEffectPhongUndercut::RTTI{
    "KvEffectPhongUndercut", {&KvEffectPhong::RTTI}, CreateObject<KvEffectPhongUndercut>};

namespace {

constexpr uint32_t c_colorMapWidth = 2048;

struct SUndercut {  // block cbPhongUndercut
  CbVector3f direction0;
  float pad0 = 0;
  CbVector3f direction1;
  float shift = 0, scale = 0, colorRatio = 0;
  float pad1[2] = {};
  CbVector4f underflowColor, overflowColor;
  CbVector2f blendingRange;
  float pad2[2] = {};
};
static_assert(sizeof(SUndercut) == 96);

std::shared_ptr<KvColorTable> MakeDefaultTable() {
  constexpr uint32_t c_entries = 256;
  constexpr KvColorRGBA c_invisibleGreen{0x0000FF00};
  auto table = std::make_shared<KvColorTable>(c_entries);
  table->SetRange(0, 1);
  table->SetUnderflowColor(c_invisibleGreen);
  table->SetOverflowColor(KvColorRGBA::c_RED);
  table->AddColor(0, 0.5f, KvColorRGBA::c_LIME);
  table->AddColor(0.5f, 1, KvColorRGBA::c_RED);
  return table;
}

}  // namespace

KvEffectPhongUndercut::KvEffectPhongUndercut()
    : KvEffectPhong("effect phong undercut",
                    {.resource = EEffectResource::Undercut, .technique = "PhongUndercutCulling"}) {}

KvEffectPhongUndercut::~KvEffectPhongUndercut() = default;

void KvEffectPhongUndercut::SetColorTable(std::shared_ptr<KvColorTable> table, bool borderTexels) {
  colorMap_ = nullptr;
  if (!table) return;
  colorMap_ = std::make_unique<KvColorMapTextureObject>(std::move(table), c_colorMapWidth, borderTexels);
  colorMap_->SetName("undercut precalculated color map texture");
  addOwnedPart(*colorMap_);
}

std::shared_ptr<KvColorTable> KvEffectPhongUndercut::GetColorTable() const {
  return colorMap_ ? colorMap_->GetColorTable() : nullptr;
}

// The list of objects

void KvEffectPhongUndercut::AddTriangulationObject(KvTriangulationObject& object) {
  if (std::ranges::none_of(objects_, [&](const auto& listed) { return listed == &object; }))
    objects_.emplace_back(&object);
}

void KvEffectPhongUndercut::AddTriangulationObjectList(const std::vector<KvTriangulationObject*>& objects) {
  for (KvTriangulationObject* const object : objects) AddTriangulationObject(*object);
}

void KvEffectPhongUndercut::RemoveTriangulationObject(const KvTriangulationObject& object) {
  std::erase_if(objects_, [&](const auto& listed) { return !listed || listed == &object; });
}

bool KvEffectPhongUndercut::IsObjectListEmpty() const {
  return std::ranges::all_of(objects_, [](const auto& listed) { return !listed; });
}

// Drawing

bool KvEffectPhongUndercut::cullsByDirection() const {
  return technique_ == ETechnique::DirectionalCulling || technique_ == ETechnique::DirectionalCullingOnTop;
}

void KvEffectPhongUndercut::DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                                       KvShaderProperty* property) {
  if (technique_ == ETechnique::Precalculated) {
    if (!colorMap_) SetColorTable(MakeDefaultTable(), false);
  } else {
    if (!cullsByDirection()) device.SetRasterizer({.cullMode = Graphics::ECullMode::Front});
    if (technique_ != ETechnique::DirectionalCulling) {
      device.SetDepthStencil({.depthFunction = Graphics::EComparisonFunction::Always}, 0);
    }
  }
  KvEffectPhong::DrawShader(device, object, attribute, property);
}

std::string KvEffectPhongUndercut::getTechniqueName(const KvSceneObject& object,
                                                    const KvShaderProperty* property) const {
  if (cullsByDirection()) return "PhongUndercutDirectionalCulling" + getVertexColorSuffix(object, property);
  if (technique_ == ETechnique::Precalculated)
    return "PhongUndercutPrecalculated" + getVertexColorSuffix(object, property);
  return KvEffectPhong::getTechniqueName(object, property);
}

void KvEffectPhongUndercut::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                                               KvShaderProperty* property) {
  KvEffectPhong::setEffectConstants(device, object, attribute, property);
  SUndercut record;
  if (cullsByDirection()) {
    const CbMatrix4Rf toWorld = device.GetTransform(Graphics::ETransform::WorldInverseTranspose);
    record.direction0 = toWorld.TransformDirection(directions_[0]).GetNormalized();
    record.direction1 = toWorld.TransformDirection(directions_[1]).GetNormalized();
  } else if (technique_ == ETechnique::Precalculated && colorMap_) {
    getEffect()->SetTexture("texColorMap", colorMap_->GetInitialized(device));
    const KvColorTable& table = *colorMap_->GetColorTable();
    record.shift = -table.GetMin();
    record.scale = Kv3DView::GetRangeScale(table.GetMin(), table.GetMax());
    record.colorRatio = colorRatio_;
    record.underflowColor = Kv3DView::RGBAToVector4(table.GetUnderflowColor());
    record.overflowColor = Kv3DView::RGBAToVector4(table.GetOverflowColor());
    record.blendingRange = blendingRange_;
  }
  setConstants(device, "cbPhongUndercut", record);
}
