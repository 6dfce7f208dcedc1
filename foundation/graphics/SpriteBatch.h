#pragma once

#include <QString>
#include <cstdint>
#include <memory>

#include "foundation/math/Vector.h"

struct KvColorRGBA;
struct KvRect;

namespace Graphics {

class CDevice;
class CTexture2D;

/// Where a text stands in its rectangle. The two low bits are the horizontal part, the next two the vertical one.
enum class ETextAlignment : uint32_t {
  TopLeft = 0,
  TopCenter = 1,
  TopRight = 2,
  MiddleLeft = 4,
  Center = 5,
  MiddleRight = 6,
  BottomLeft = 8,
  BottomCenter = 9,
  BottomRight = 10,
};

/// A font as text is drawn with it; the size is in pixels. Style 1 and above is italic, stretch 0 the font's own.
struct CTextFormatDesc {
  QString font;
  float size;
  int weight = 400, style = 0, stretch = 0;

  bool operator==(const CTextFormatDesc&) const = default;
};

/// Where a texture's pixels go on the screen; both count from the top left.
class CSpriteTransformation {
 public:
  /// First scales about the origin, then turns by the angle (radians, clockwise on the screen) about the centre.
  static CSpriteTransformation CreateScalingRotation(CbVector2f centre, CbVector2f scale, float angle);
  void Translate(CbVector2f offset);
  CbVector2f Transform(CbVector2f point) const;

 private:
  float xx_ = 1, xy_ = 0, yx_ = 0, yy_ = 1, x_ = 0, y_ = 0;
};

/// Draws texts and pictures in pixels from the top left, alpha blended and behind what is nearer.
///
/// All drawing stands between Begin, which keeps the device's render states, and End, which puts them back. Each text
/// is drawn once and kept as a texture while it is in use.
class CSpriteBatch {
 public:
  CSpriteBatch();
  ~CSpriteBatch();
  CSpriteBatch(const CSpriteBatch&) = delete;
  CSpriteBatch& operator=(const CSpriteBatch&) = delete;

  void Begin(CDevice& device);
  void End();

  /// Width of the widest line, height of all lines.
  CbVector2f Measure(const QString& text, const CTextFormatDesc& format);
  /// Text is not cut at its rectangle.
  void DrawText(const QString& text, const KvRect& rectangle, ETextAlignment alignment, KvColorRGBA color, float depth,
                const CTextFormatDesc& format);
  void DrawTexture(const CTexture2D& texture, const CSpriteTransformation& transformation, KvColorRGBA tint,
                   float depth);

 private:
  struct SImplementation;
  std::unique_ptr<SImplementation> impl_;
};

}  // namespace Graphics
