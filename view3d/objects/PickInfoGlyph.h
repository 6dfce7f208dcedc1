#pragma once

#include "view3d/objects/PickInfoTriangulation.h"

class KvGlyph;
class KvGlyphObject;

/// A triangle of one glyph that was hit.
class KvPickInfoGlyph : public KvPickInfoTriangulation {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The glyph belongs to its object, and may have been removed since.
  KvGlyph* GetGlyphPosition() const { return glyph_; }
  void SetGlyphPosition(KvGlyph* glyph) { glyph_ = glyph; }
  KvGlyphObject* GetGlyphObject() const;  ///< null when something else was hit
  KvGlyph* GetGlyph() const;              ///< null then too, and when the glyph has gone

  void Reset() override;  ///< the triangle stays

 private:
  KvGlyph* glyph_ = nullptr;
};
