#include "view3d/csg/EffectPhongCSG.h"

#include <QScopeGuard>
#include <algorithm>
#include <utility>

#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/csg/ClipPatchObject.h"
#include "view3d/passes/EffectTransparencyDepthPeelingSRT.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvEffectPhongCSG::RTTI{"KvEffectPhongCSG", {&KvEffect::RTTI}, CreateObject<KvEffectPhongCSG>};

namespace {

constexpr float c_almostOpaque = 0.99f;  // looks opaque, but is drawn in the transparent pass

/// Of the object's current material, or else the scene's default one.
std::vector<const KvShaderProperty*> GetProperties(const KvSceneObject& object) {
  std::vector<const KvShaderProperty*> properties;
  for (const auto& [attribute, property] : object.GetCurrentMaterial().GetPropertyMap()) {
    properties.push_back(property.get());
  }
  if (properties.empty() && object.GetSceneGraph()) {
    properties.push_back(object.GetSceneGraph()->GetDefaultProperty(object.GetCurrentState()).get());
  }
  return properties;
}

bool IsOpaque(const KvSceneObject& object) {
  return std::ranges::all_of(GetProperties(object), [&](const KvShaderProperty* property) {
    return KvMaterial::IsDrawnOpaque(*property, object);
  });
}

float GetMeanOpacity(const KvSceneObject& object) {
  const std::vector<const KvShaderProperty*> properties = GetProperties(object);
  float sum = 0;
  for (const KvShaderProperty* const property : properties) sum += property->GetOpacity();
  return properties.empty() ? 1 : sum / static_cast<float>(properties.size());
}

/// An object without properties gets a copy of the default one first, which other objects share.
const KvMaterial::PropertyMap& GetOwnProperties(KvSceneObject& object) {
  KvMaterial& material = object.GetCurrentMaterial();
  if (material.GetPropertyCount() == 0 && object.GetSceneGraph()) {
    const auto* const phong = dynamic_cast<const KvPropertyPhong*>(GetProperties(object).front());
    material.SetProperty(0, std::make_shared<KvPropertyPhong>(phong ? *phong : KvPropertyPhong()));
  }
  return material.GetPropertyMap();
}

void SetOpacity(KvSceneObject& object, float opacity) {
  for (const auto& [attribute, property] : GetOwnProperties(object)) property->SetOpacity(opacity);
}

void LeaveNothingOpaque(KvSceneObject& object) {
  for (const auto& [attribute, property] : GetOwnProperties(object)) {
    if (property->IsOpaque()) property->SetOpacity(c_almostOpaque);
  }
}

}  // namespace

KvEffectPhongCSG::KvEffectPhongCSG() : KvEffect("effect phong csg") { SetEffectResource(EEffectResource::CSG); }

KvEffectPhongCSG::~KvEffectPhongCSG() { releaseResource(); }

// The objects

void KvEffectPhongCSG::AddObject(KvTriangulationObject& object, bool complemented) {
  add({.object = &object, .isComplemented = complemented});
}

void KvEffectPhongCSG::AddAuxiliaryObject(KvTriangulationObject& object, bool complemented, bool isEffectivelyVisible) {
  add({.object = &object, .isComplemented = complemented, .isAuxiliary = true, .isShown = isEffectivelyVisible});
}

void KvEffectPhongCSG::add(const SCSGMember& member) {
  RemoveObject(*member.object);
  Observe(*member.object, EMessage::Destroyed);
  members_.push_back(member);
  checkWhetherOpen(member);
}

void KvEffectPhongCSG::RemoveObject(KvTriangulationObject& object) {
  if (!std::erase_if(members_, [&](const SCSGMember& member) { return member.object == &object; })) return;
  std::erase_if(backups_, [&](const auto& backup) { return backup.object == &object; });
  Unobserve(object, EMessage::Destroyed);
  if (GetObjectList(false).empty()) hasOpenObjects_ = false;
}

void KvEffectPhongCSG::RemoveAllObjects() {
  while (!members_.empty()) RemoveObject(*members_.back().object);
}

void KvEffectPhongCSG::Update(KvObservable& sender, EMessage message, void* data) {
  if (message == EMessage::Destroyed) {
    const auto found = std::ranges::find_if(
        members_, [&](const SCSGMember& member) { return static_cast<KvObservable*>(member.object) == &sender; });
    if (found != members_.end()) RemoveObject(*found->object);
  }
  KvEffect::Update(sender, message, data);
}

bool KvEffectPhongCSG::holds(const KvSceneObject& object, bool complemented, bool auxiliary) const {
  return std::ranges::any_of(members_, [&](const SCSGMember& member) {
    return member.object == &object && member.isComplemented == complemented && member.isAuxiliary == auxiliary;
  });
}

bool KvEffectPhongCSG::IsAdded(const KvSceneObject& object, bool complemented) const {
  return holds(object, complemented, false);
}

bool KvEffectPhongCSG::IsAuxiliaryAdded(const KvSceneObject& object, bool complemented) const {
  return holds(object, complemented, true);
}

std::vector<KvTriangulationObject*> KvEffectPhongCSG::GetObjectList(bool complemented) const {
  std::vector<KvTriangulationObject*> objects;
  for (const SCSGMember& member : members_) {
    if (!member.isAuxiliary && member.isComplemented == complemented) objects.push_back(member.object);
  }
  return objects;
}

std::vector<KvEffectPhongCSG::SAuxiliaryObject> KvEffectPhongCSG::GetAuxiliaryObjList(bool complemented) const {
  std::vector<SAuxiliaryObject> objects;
  for (const SCSGMember& member : members_) {
    if (member.isAuxiliary && member.isComplemented == complemented) objects.push_back({member.object, member.isShown});
  }
  return objects;
}

void KvEffectPhongCSG::SetFixedNumberOfUncomplementedObjects(bool isFixed, uint32_t number) {
  isNumberFixed_ = isFixed;
  fixedNumber_ = number;
}

void KvEffectPhongCSG::checkWhetherOpen(const SCSGMember& member) {
  if (member.isComplemented || hasOpenObjects_ || !detectsOpenObjects_) return;
  const auto triangulation = member.object->GetScopedAccessRead();
  hasOpenObjects_ = triangulation && Geometry::CountOpenEdges(*triangulation) > 0;
}

/// An auxiliary object that a clip plane cuts open needs the patch beside it to be a solid.
void KvEffectPhongCSG::addAuxiliaryClipPatches() {
  for (const SCSGMember& member : std::vector(members_)) {
    if (!member.isAuxiliary || !member.object->GetFather()) continue;
    for (KvSceneObject* const sibling : member.object->GetFather()->GetObjectList()) {
      if (KvClipPatchObject::FindClippedObject(*sibling) != member.object) continue;
      const bool complemented = member.isComplemented;
      if (IsAuxiliaryAdded(*sibling, complemented) || holds(*sibling, complemented, member.isShown)) continue;
      add({.object = static_cast<KvClipPatchObject*>(sibling),
           .isComplemented = complemented,
           .isAuxiliary = member.isShown});
    }
  }
}

// Visibility and opacity

void KvEffectPhongCSG::CheckVisibilityAndOpacityOfCSGProduct(bool& areAllInvisible, bool& areAllOpaque,
                                                             bool isQueryOnly) {
  std::vector<KvTriangulationObject*> deciding = GetObjectList(false);
  const bool hasUncomplemented = !deciding.empty();
  if (!hasUncomplemented) deciding = GetObjectList(true);
  std::erase_if(deciding, [&](const KvTriangulationObject* object) {
    return !object->IsVisible() || (hasUncomplemented && object->IsKindOf(KvClipPatchObject::RTTI));
  });
  areAllInvisible = deciding.empty();
  areAllOpaque = std::ranges::all_of(deciding, [](const KvSceneObject* object) { return IsOpaque(*object); });
  if (areAllInvisible || isQueryOnly) return;

  float sum = 0, count = 0;
  for (const KvTriangulationObject* const object : deciding) {
    if (const float opacity = GetMeanOpacity(*object); opacity < 1) {
      sum += opacity;
      ++count;
    }
  }
  const float mean = areAllOpaque ? 1 : count > 0 ? sum / count : c_almostOpaque;

  if (!areAllOpaque && !keepsOpacities_) {
    for (KvTriangulationObject* const object : deciding) {
      if (GetMeanOpacity(*object) == 1) makeTranslucent(*object, mean);
      LeaveNothingOpaque(*object);  // an opaque attribute would be a hole in the solid
    }
  }
  backups_.clear();
  if (hasUncomplemented) fitCuttersTo(mean, areAllOpaque);
}

/// Complemented and auxiliary objects must be drawn in the same pass as the others.
void KvEffectPhongCSG::fitCuttersTo(float opacity, bool isOpaque) {
  for (const SCSGMember& member : members_) {
    KvTriangulationObject& object = *member.object;
    if (member.isAuxiliary || (member.isComplemented && hiddenObjectsCut_ && !object.IsVisible())) {
      backups_.push_back({.object = &object,
                          .wasVisible = object.IsVisible(),
                          .ownOpacity = GetMeanOpacity(object),
                          .opacityWhileDrawing = opacity});
    }
    if (member.isAuxiliary || !member.isComplemented) continue;
    if (isOpaque) {
      SetOpacity(object, 1);
    } else if (!keepsOpacities_) {
      makeTranslucent(object, opacity);
    }
  }
}

void KvEffectPhongCSG::makeTranslucent(KvTriangulationObject& object, float opacity) const {
  if (averagesOpacity_) {
    SetOpacity(object, opacity);
  } else {
    LeaveNothingOpaque(object);
  }
}

bool KvEffectPhongCSG::areThereOtherTranslucentProducts() const {
  return std::ranges::any_of(resource_->GetUsers(), [&](KvEffectPhongCSG* other) {
    bool isInvisible = true, isOpaque = true;
    if (other != this) other->CheckVisibilityAndOpacityOfCSGProduct(isInvisible, isOpaque, true);
    return !isInvisible && !isOpaque;
  });
}

// Device

int32_t KvEffectPhongCSG::Init(Graphics::CDevice& device) {
  if (!GetSceneGraph()) return 1;
  if (!resource_) {
    resource_ = GetSceneGraph()->GetSharedResource<KvEffectPhongCSGSharedResource>();
    resource_->SetSceneGraph(GetSceneGraph());
    resource_->GetUsers().insert(this);
  }
  return KvEffect::Init(device);
}

int32_t KvEffectPhongCSG::Release() {
  releaseResource();
  return KvEffect::Release();
}

/// The last effect of a scene that does so frees the targets.
void KvEffectPhongCSG::releaseResource() {
  if (!resource_) return;
  resource_->EndTransparency(*this);
  resource_->GetUsers().erase(this);
  resource_ = nullptr;
}

// Drawing

void KvEffectPhongCSG::DrawShader(Graphics::CDevice& device, KvSceneObject* /*object*/, uint32_t /*attribute*/,
                                  KvShaderProperty* /*property*/) {
  if (!prepare(device)) return;
  addAuxiliaryClipPatches();
  for (const SCSGMember& member : members_) {
    const bool hasChanged = member.object->GetForceInit();
    member.object->EnsureInit(device);
    if (hasChanged) checkWhetherOpen(member);
  }
  bool isInvisible = true, isOpaque = true;
  CheckVisibilityAndOpacityOfCSGProduct(isInvisible, isOpaque, false);
  if (isInvisible) return;

  const auto restore = qScopeGuard([&] {
    for (const auto& backup : backups_) {
      backup.object->SetVisible(backup.wasVisible);
      SetOpacity(*backup.object, backup.ownOpacity);
    }
  });
  if (isOpaque == transparentPass_ || !resource_->Prepare(device)) return;
  for (const auto& backup : backups_) {
    backup.object->SetVisible(true);
    SetOpacity(*backup.object, backup.opacityWhileDrawing);
  }

  KvCSGPasses passes(device, *resource_, describeProduct());
  if (isOpaque) {
    passes.DrawNearestSurface();
  } else {
    drawTranslucent(device, passes);
  }
}

KvCSGPasses::SProduct KvEffectPhongCSG::describeProduct() const {
  KvCSGPasses::SProduct product{.layerCount = maxPasses_, .transparentPass = transparentPass_};
  for (const SCSGMember& member : members_) {
    if (!member.object->IsVisible() || !member.object->GetSceneGraph()) continue;
    product.members.push_back(member);
    // A patch and the object that it closes are one solid.
    const KvSceneObject* const clipped = KvClipPatchObject::FindClippedObject(*member.object);
    if (!member.isComplemented && !member.isAuxiliary && !(clipped && IsAdded(*clipped, false))) {
      ++product.uncomplementedCount;
    }
  }
  if (isNumberFixed_) product.uncomplementedCount = fixedNumber_;
  product.handlesOpenMembers =
      hasOpenObjects_ && product.uncomplementedCount > 0 && std::ranges::any_of(members_, &SCSGMember::isComplemented);
  return product;
}

void KvEffectPhongCSG::drawTranslucent(Graphics::CDevice& device, KvCSGPasses& passes) {
  auto* const peeling = dynamic_cast<KvEffectTransparencyDepthPeelingSRT*>(
      GetSceneGraph()->GetTransparencyManager()->GetTransparencyEffect());
  if (peeling && peeling->IsDrawing()) {
    joinPeeling(device, passes, *peeling);
  } else if (isPlainDrawing()) {
    passes.DrawNearestSurface();
  }
}

void KvEffectPhongCSG::joinPeeling(Graphics::CDevice& device, KvCSGPasses& passes,
                                   KvEffectTransparencyDepthPeelingSRT& peeling) {
  using EPass = KvEffectTransparencyDepthPeelingSRT::ERenderingPass;
  switch (peeling.GetCurrentRenderPass()) {
    case EPass::Complexity:
      peeling.Join(device);
      resource_->BeginTransparency(device, *this);
      passes.PrepareSurfaces(areThereOtherTranslucentProducts());
      passes.CountSurfaces();
      break;
    case EPass::FirstLayer:
      resource_->EndTransparency(*this);
      passes.PeelSurface(nullptr, nullptr);
      break;
    case EPass::NextLayer:
      passes.PeelSurface(peeling.GetPreviousDepthTexture(), peeling.GetSceneDepthTexture());
      break;
    case EPass::Colors:
      passes.ShadeMembers();
      break;
    default:
      break;
  }
}
