#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <ranges>
#include <vector>

#include "foundation/base/Color.h"
#include "foundation/base/RTTI.h"
#include "foundation/math/Vector.h"

/// A small disc that stands for a piece of a surface. Only the members that its collection has count.
struct KvSurfel {
  CbVector3f position;
  CbVector3f normal = {};
  KvColorRGBA color = KvColorRGBA::c_WHITE;
  float radius = 0;
  std::array<CbVector3f, 2> tangentAxes = {};  ///< the half axes of the ellipse that it covers as a splat
  CbVector3f vector = {};                      ///< for whatever an effect wants
};

class KvSurfelCollectionBase : public IObject {
 public:
  enum class ESurfelAttribute : uint32_t {
    Position = 0,
    Normal = 1,
    Color = 2,
    Radius = 3,
    TangentAxes = 4,
    Vector = 5
  };

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Positions are always there.
  explicit KvSurfelCollectionBase(std::initializer_list<ESurfelAttribute> attributes = {});

  bool Has(ESurfelAttribute attribute) const { return attributes_ & getBit(attribute); }
  void AddAttribute(ESurfelAttribute attribute) { attributes_ |= getBit(attribute); }

  const std::vector<KvSurfel>& GetSurfels() const { return surfels_; }
  std::vector<KvSurfel>& GetSurfels() { return surfels_; }
  bool IsEmpty() const { return surfels_.empty(); }
  auto GetPositions() const { return surfels_ | std::views::transform(&KvSurfel::position); }

  /// Of all surfels, when they have no radii of their own.
  float GetDefaultRadius() const { return defaultRadius_; }
  void SetDefaultRadius(float radius) { defaultRadius_ = radius; }

 private:
  static uint32_t getBit(ESurfelAttribute attribute) { return 1u << uint32_t(attribute); }

  uint32_t attributes_ = getBit(ESurfelAttribute::Position);
  std::vector<KvSurfel> surfels_;
  float defaultRadius_ = 2;
};

/// The collection keeps its surfels in one array already.
using KvSurfelCollectionStatic = KvSurfelCollectionBase;
