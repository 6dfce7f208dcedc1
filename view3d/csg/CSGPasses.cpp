#include "view3d/csg/CSGPasses.h"

#include <QScopeGuard>
#include <algorithm>
#include <limits>
#include <utility>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Resources.h"
#include "view3d/csg/ClipPatchObject.h"
#include "view3d/render/Material.h"
#include "view3d/render/RenderStates.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/SceneGraph.h"

using namespace Graphics;

namespace {

constexpr CbVector4f c_noSurface{1, 1, 1, 1}, c_nothing{0, 0, 0, 0};
/// Clip-space depths go beyond 1. Behind this one there is no surface, so peeling does not start anew.
constexpr CbVector4f c_noLayer{std::numeric_limits<float>::max(), 0, 0, 0};
constexpr uint8_t c_done = 127;  // in the stencil: later layers leave the pixel alone

bool All(const SCSGMember&) { return true; }
bool Shown(const SCSGMember& member) { return member.isShown; }
bool ShownComplemented(const SCSGMember& member) { return member.isShown && member.isComplemented; }
bool ShownUncomplemented(const SCSGMember& member) { return member.isShown && !member.isComplemented; }

/// Calls the function with the object's transformation on the device.
template <class TFunction>
void InPlaceOf(KvSceneObject& object, CDevice& device, const TFunction& function) {
  try {
    if (object.BeginDraw(device) >= 0) function();
  } catch (...) {
    object.EndDraw(device);  // no scope guard: when the device is gone this throws, too
    throw;
  }
  object.EndDraw(device);
}

}  // namespace

KvCSGPasses::KvCSGPasses(CDevice& device, KvEffectPhongCSGSharedResource& resource, SProduct product)
    : device_(device), resource_(resource), targets_(resource.GetTargets()), product_(std::move(product)) {}

// Drawing the members

void KvCSGPasses::bind(const Resource::Target& target) { device_.SetTarget(*target, targets_.depthStencil.get()); }

void KvCSGPasses::draw(const SPass& pass) {
  for (const SCSGMember& member : product_.members) {
    if (!pass.members(member)) continue;
    // A ray enters the product through front faces of uncomplemented members and back faces of complemented ones.
    const ECullMode exits = member.isComplemented ? ECullMode::Front : ECullMode::Back;
    resource_.ApplyTechnique(
        device_, pass.technique,
        {.cullMode = pass.drawsOnlyEntries ? exits : ECullMode::None,
         .stencilReference = product_.uncomplementedCount,
         .depthFunction = pass.countsInFront ? EComparisonFunction::Less : EComparisonFunction::Greater,
         .frontFacesIncrement = pass.countsInFront != member.isComplemented},
        pass.textures);
    InPlaceOf(*member.object, device_, [&] { drawAttributes(*member.object); });
  }
}

/// Those that belong to the pass in progress.
void KvCSGPasses::drawAttributes(KvTriangulationObject& object) {
  const KvSceneObject* const clipped = KvClipPatchObject::FindClippedObject(object);
  const KvMaterial& material = (clipped ? *clipped : object).GetCurrentMaterial();
  std::vector<uint32_t> attributes = object.GetAttributes().GetAttributeList();
  if (attributes.empty()) attributes = {material.GetDefaultAttribute()};
  for (const uint32_t attribute : attributes) {
    std::shared_ptr<KvShaderProperty> property = material.GetProperty(attribute);
    if (!property) property = material.GetProperty(material.GetDefaultAttribute());
    if (material.GetPropertyCount() == 0)
      property = object.GetSceneGraph()->GetDefaultProperty(object.GetCurrentState());
    if (!property || !property->IsVisible() || !object.IsVisible(attribute)) continue;
    if (KvMaterial::IsDrawnOpaque(*property, object) != product_.transparentPass) {
      resource_.DrawAttribute(device_, object, attribute, property.get());
    }
  }
}

/// Afterwards the depth buffer and a layer target hold the nearest surface behind the layer before.
void KvCSGPasses::peelLayer(uint32_t layer, ETechnique first, ETechnique later, bool onlyEntries) {
  const Resource::Target& target = targets_.layers[layer % 2];
  bind(target);
  device_.Clear(*target, c_noLayer);
  draw({.technique = layer == 0 ? first : later,
        .members = All,
        .textures = {.clip = targets_.layers[(layer + 1) % 2]->GetTexture()},
        .drawsOnlyEntries = onlyEntries});
}

/// An open member encloses nothing, so no count finds its surface. It is kept at the pixels that have no surface yet,
/// unless a complemented member reaches behind it. The compositing target marks the others meanwhile.
void KvCSGPasses::keepOpenSurface(const Resource::Target& depthTarget, ETechnique technique,
                                  Resource::STextures textures) {
  bind(targets_.compositing);
  draw({.technique = ETechnique::HandleOpenComplexity1,
        .members = Shown,
        .textures = {.clip = depthTarget->GetTexture()}});
  draw({.technique = ETechnique::HandleOpenComplexity2, .members = ShownComplemented});
  bind(depthTarget);
  textures.clip = targets_.compositing->GetTexture();
  draw({.technique = technique, .members = ShownUncomplemented, .textures = textures});
}

// The nearest surface

void KvCSGPasses::DrawNearestSurface() {
  const KvRenderStatesGuard states(device_);
  {
    const CRenderTargetsSnapshot picture(device_);
    findNearestSurface();
    shadeNearestSurface();
  }
  resource_.ApplyTechnique(
      device_, ETechnique::OffscreenCompositing, {},
      {.depth = targets_.productDepth->GetTexture(), .compositing = targets_.compositing->GetTexture()});
  resource_.DrawQuad(device_);
}

/// Leaves its depth in the product depth target and in the depth buffer.
void KvCSGPasses::findNearestSurface() {
  const bool onlyEntries = !product_.handlesOpenMembers;
  bind(targets_.productDepth);
  device_.Clear(*targets_.productDepth, c_noSurface);
  device_.Clear(*targets_.depthStencil, EClear::DepthAndStencil, 1, c_done);  // until a member covers the pixel
  for (uint32_t layer = 0; layer < product_.layerCount; ++layer) {
    peelLayer(layer, ETechnique::WriteZNoKill, ETechnique::WriteZWithKill, onlyEntries);
    draw({.technique = ETechnique::AdaptStencilBufferIncrAndDecr, .members = All});
    bind(targets_.productDepth);
    draw({.technique = ETechnique::WriteZProjected, .members = Shown, .drawsOnlyEntries = onlyEntries});
    if (product_.handlesOpenMembers) keepOpenSurface(targets_.productDepth, ETechnique::HandleOpenWriteZProjected, {});
    device_.Clear(*targets_.depthStencil, EClear::Depth, 1, 0);
  }
  device_.SetTargets({}, targets_.depthStencil.get());
  draw({.technique = ETechnique::DepthTexture,
        .members = Shown,
        .textures = {.clip = targets_.productDepth->GetTexture()},
        .drawsOnlyEntries = onlyEntries});
}

void KvCSGPasses::shadeNearestSurface() {
  bind(targets_.compositing);
  device_.Clear(*targets_.compositing, c_nothing);
  KvRenderStates onSurface;
  onSurface.GetDepthStencilState() = {.depthWrite = false, .depthFunction = EComparisonFunction::Equal};

  // Compositing blends; here it would apply the opacity a second time.
  const std::shared_ptr<KvTransparencyManager> transparency = resource_.GetSceneGraph()->GetTransparencyManager();
  transparency->SetBlendingDeferred(true);
  const auto blendAgain = qScopeGuard([&] { transparency->SetBlendingDeferred(false); });

  for (const SCSGMember& member : product_.members) {
    if (!member.isShown) continue;
    KvSceneObject& object = *member.object;
    InPlaceOf(object, device_, [&] {
      const KvRenderStates own = std::exchange(object.GetRenderStates(), onSurface);
      const auto restore = qScopeGuard([&] { object.GetRenderStates() = own; });
      object.Draw(device_, product_.transparentPass);
    });
  }
}

// All surfaces

void KvCSGPasses::PrepareSurfaces(bool areThereOtherProducts) {
  const KvRenderStatesGuard states(device_);
  const CRenderTargetsSnapshot picture(device_);
  const Resource::SPeelTargets& peel = resource_.GetPeelTargets();
  bind(peel.filter);
  device_.Clear(*peel.filter, c_nothing);

  for (uint32_t layer = 0; layer < std::min(product_.layerCount, Resource::c_peelTextureCount); ++layer) {
    device_.Clear(*targets_.depthStencil, EClear::DepthAndStencil, 1, 0);
    peelLayer(layer, ETechnique::WriteZNoKillTransparency, ETechnique::WriteZWithKillTransparency, false);

    // Counting the faces behind the layer finds where rays enter the product, those in front of it where they leave.
    draw({.technique = ETechnique::AdaptStencilBufferIncrAndDecrTransparency, .members = All});
    keepCountedSurface(peel.layers[layer], layer == 0, areThereOtherProducts);
    device_.Clear(*targets_.depthStencil, EClear::Stencil, 1, 0);
    draw({.technique = ETechnique::AdaptStencilBufferIncrAndDecrTransparency, .members = All, .countsInFront = true});
    keepCountedSurface(peel.layers[layer], false, areThereOtherProducts);

    if (product_.handlesOpenMembers) {
      keepOpenSurface(peel.layers[layer],
                      areThereOtherProducts ? ETechnique::HandleOpenWriteZProjectedTransparencyAssertInFront
                                            : ETechnique::HandleOpenWriteZProjectedTransparency,
                      {.depth = peel.filter->GetTexture(), .compositing = peel.multiProduct->GetTexture()});
    }
  }

  if (!areThereOtherProducts) return;
  bind(peel.multiProduct);
  drawOnPeelTargets(ETechnique::TransparencyAdaptMultiCSGDepthTex);
}

/// Writes the points of the layer that have the product's count into the peel target, and moves the filter behind them.
void KvCSGPasses::keepCountedSurface(const Resource::Target& peelTarget, bool isFirst, bool areThereOtherProducts) {
  const Resource::SPeelTargets& peel = resource_.GetPeelTargets();
  bind(peelTarget);
  if (isFirst) {
    draw({.technique = areThereOtherProducts ? ETechnique::WriteZProjectedTransparencyFirstPassAssertInFront
                                             : ETechnique::WriteZProjectedTransparencyFirstPass,
          .members = Shown,
          .textures = {.clip = peel.multiProduct->GetTexture()}});
  } else {
    draw({.technique = areThereOtherProducts ? ETechnique::WriteZProjectedTransparencyAssertInFront
                                             : ETechnique::WriteZProjectedTransparency,
          .members = Shown,
          .textures = {.clip = peel.filter->GetTexture(), .depth = peel.multiProduct->GetTexture()}});
  }
  // Each layer lies behind the one before anyway. The filter only ends a ray at a surface that is not shown.
  if (std::ranges::all_of(product_.members, Shown)) return;
  bind(peel.filter);
  draw({.technique = ETechnique::AdaptFilterDepthTexture,
        .members = All,
        .textures = {.clip = peelTarget->GetTexture()}});
}

/// Draws the fragments that lie on one of the prepared surfaces.
void KvCSGPasses::drawOnPeelTargets(ETechnique technique, Resource::STextures textures) {
  for (const Resource::Target& layer : resource_.GetPeelTargets().layers) {
    textures.clip = layer->GetTexture();
    draw({.technique = technique, .members = Shown, .textures = textures});
  }
}

void KvCSGPasses::CountSurfaces() { drawOnPeelTargets(ETechnique::DepthTextureComplexityTransparency); }

void KvCSGPasses::PeelSurface(const std::shared_ptr<CTexture2D>& peeled, const std::shared_ptr<CTexture2D>& opaque) {
  drawOnPeelTargets(peeled ? ETechnique::TransparencyPeelLayer : ETechnique::TransparencyFirstPeel,
                    {.depth = peeled, .compositing = opaque});
}

void KvCSGPasses::ShadeMembers() {
  for (const SCSGMember& member : product_.members) {
    if (member.isShown) member.object->DrawAll(device_, product_.transparentPass);
  }
}
