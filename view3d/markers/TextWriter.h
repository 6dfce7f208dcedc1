#pragma once

#include <QString>
#include <vector>

#include "foundation/base/Color.h"
#include "foundation/graphics/SpriteBatch.h"
#include "foundation/math/Vector.h"

/// Writes the texts of a marker, all in one size of the markers' font. It holds resources of the device: make it in
/// Init and drop it in Release.
class CTextWriter {
 public:
  struct SText {
    QString text;
    CbVector2f corner;  ///< its top left one, in pixels from the top left
    KvColorRGBA color;
    float depth = 0;
  };

  explicit CTextWriter(float fontSize) : format_{"Segoe UI", fontSize} {}

  CbVector2f Measure(const QString& text) { return sprites_.Measure(text, format_); }
  void Write(Graphics::CDevice& device, const std::vector<SText>& texts);

 private:
  void draw(const SText& text, KvColorRGBA color);

  Graphics::CTextFormatDesc format_;
  Graphics::CSpriteBatch sprites_;
};
