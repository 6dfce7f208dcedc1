#pragma once

#include <vector>

#include "view3d/csg/EffectPhongCSGSharedResource.h"

class KvTriangulationObject;

/// An object that shapes a CSG product.
struct SCSGMember {
  KvTriangulationObject* object = nullptr;
  bool isComplemented = false;
  bool isAuxiliary = false;
  bool isShown = true;  ///< its surface may become the product's
};

/// The passes that find and draw the surface of one CSG product, for one call of its effect. Internal to the library.
///
/// 1. Depth peeling takes the members' surfaces off layer by layer, nearest first.
/// 2. For each point of a layer the stencil counts the uncomplemented members around it, less the complemented ones.
/// 3. Where that count is the number of uncomplemented members, the point lies on the product's surface.
/// 4. The members shade themselves with their own materials, only at the depths that were found.
class KvCSGPasses {
 public:
  struct SProduct {
    std::vector<SCSGMember> members;  ///< the visible ones
    uint32_t uncomplementedCount = 0;
    uint32_t layerCount = 0;
    bool handlesOpenMembers = false;
    bool transparentPass = false;
  };

  /// The resource must be prepared.
  KvCSGPasses(Graphics::CDevice& device, KvEffectPhongCSGSharedResource& resource, SProduct product);

  /// Lays the product's nearest surface into the picture, with its depth.
  void DrawNearestSurface();

  // The product's part in the depth peeling of translucent objects

  /// Finds all its surfaces and keeps them in the peel targets. Translucent products share those: where they overlap
  /// in the picture, one is kept only in front of those prepared before it.
  void PrepareSurfaces(bool areThereOtherProducts);
  void CountSurfaces();  ///< in the stencil of the picture
  /// Writes the depth of the nearest surface behind the peeled ones and before the opaque ones. Both are null for the
  /// first layer.
  void PeelSurface(const std::shared_ptr<Graphics::CTexture2D>& peeled,
                   const std::shared_ptr<Graphics::CTexture2D>& opaque);
  void ShadeMembers();

 private:
  using Resource = KvEffectPhongCSGSharedResource;
  using ETechnique = Resource::ETechnique;
  using Filter = bool (*)(const SCSGMember&);

  /// One draw of the members.
  struct SPass {
    ETechnique technique;
    Filter members;
    Resource::STextures textures{};
    bool drawsOnlyEntries = false;  ///< the faces through which a ray can enter the product
    bool countsInFront = false;     ///< the faces in front of the layer instead of those behind it
  };

  void bind(const Resource::Target& target);
  void draw(const SPass& pass);
  void drawAttributes(KvTriangulationObject& object);
  void drawOnPeelTargets(ETechnique technique, Resource::STextures textures = {});
  void peelLayer(uint32_t layer, ETechnique first, ETechnique later, bool onlyEntries);
  void findNearestSurface();
  void shadeNearestSurface();
  void keepCountedSurface(const Resource::Target& peelTarget, bool isFirst, bool areThereOtherProducts);
  void keepOpenSurface(const Resource::Target& depthTarget, ETechnique technique, Resource::STextures textures);

  Graphics::CDevice& device_;
  Resource& resource_;
  const Resource::STargets& targets_;
  SProduct product_;
};
