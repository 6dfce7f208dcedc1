#include "view3d/objects/PickInfoGlyph.h"

#include <algorithm>

#include "view3d/objects/GlyphObject.h"

const CbRTTI KvPickInfoGlyph::RTTI{
    "KvPickInfoGlyph", {&KvPickInfoTriangulation::RTTI}, nullptr, CloneObject<KvPickInfoGlyph>};

KvGlyphObject* KvPickInfoGlyph::GetGlyphObject() const { return dynamic_cast<KvGlyphObject*>(GetSceneObject()); }

KvGlyph* KvPickInfoGlyph::GetGlyph() const {
  const KvGlyphObject* const object = GetGlyphObject();
  const auto isHit = [&](const KvGlyph& glyph) { return &glyph == glyph_; };
  return object && std::ranges::any_of(object->GetGlyphList(), isHit) ? glyph_ : nullptr;
}

void KvPickInfoGlyph::Reset() {
  KvPickInfo::Reset();  // NOLINT(bugprone-parent-virtual-call)
  glyph_ = nullptr;
}
