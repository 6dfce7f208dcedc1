#pragma once

#include <memory>

#include "foundation/base/Rect.h"
#include "foundation/graphics/SpriteBatch.h"
#include "view3d/scenegraph/SceneControl.h"

class KvTexture2DObject;

/// A text in front of the scene, with an optional shadow and a picture behind it.
class KvSceneControlStatic : public KvSceneControl {
 public:
  static const CbRTTI RTTI;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  const QString& GetText() const { return text_; }
  void SetText(const QString& text);
  /// The control follows the size of its text; an empty text changes nothing.
  bool IsAutoSizeToTextSize() const { return autoSize_; }
  void SetAutoSizeToTextSize(bool autoSize);
  void SizeToText();  ///< at the latest when it is drawn next
  void SetTextFormat(const Graphics::CTextFormatDesc& format) { format_ = format; }
  const Graphics::CTextFormatDesc& GetTextFormat() const { return format_; }

  KvColorRGBA GetTextColor() const { return textColor_; }
  void SetTextColor(KvColorRGBA color) { textColor_ = color; }
  void SetTextShadow(bool shadow) { shadow_ = shadow; }
  void SetShadowColor(KvColorRGBA color) { shadowColor_ = color; }
  const QPoint& GetShadowOffset() const { return shadowOffset_; }
  void SetShadowOffset(const QPoint& offset) { shadowOffset_ = offset; }
  const QPoint& GetTextOffset() const { return textOffset_; }
  void SetTextOffset(const QPoint& offset) { textOffset_ = offset; }
  Graphics::ETextAlignment GetTextAlignment() const { return alignment_; }
  void SetTextAlignment(Graphics::ETextAlignment alignment) { alignment_ = alignment; }

  /// Fills the control, or the rectangle of it that is set, and turns with it. The texture stays its owner's; null
  /// removes it, as does its destruction.
  KvTexture2DObject* GetTextBackgroundTexture() const { return background_.Get(); }
  void SetTextBackgroundTexture(KvTexture2DObject* texture);
  void SetTextBackgroundRect(const KvRect& rectangle) { backgroundRect_ = rectangle; }

  int32_t Init(Graphics::CDevice& device) override;
  int32_t BeginDraw(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  int32_t EndDraw(Graphics::CDevice& device) override;
  int32_t Release() override;

 protected:
  void sizeToTextIfPending();
  Graphics::CSpriteBatch& getSprites() { return *sprites_; }  ///< between BeginDraw and EndDraw

 private:
  void drawBackground(Graphics::CDevice& device);

  QString text_;
  bool autoSize_ = false;
  bool sizePending_ = false;
  bool shadow_ = false;
  KvColorRGBA textColor_ = KvColorRGBA::c_BLUE;
  KvColorRGBA shadowColor_ = KvColorRGBA::c_BLACK;
  Graphics::ETextAlignment alignment_ = Graphics::ETextAlignment::TopLeft;
  QPoint textOffset_;
  QPoint shadowOffset_{1, 1};
  KvObservablePointerWeak<KvTexture2DObject> background_;
  KvRect backgroundRect_;
  Graphics::CTextFormatDesc format_{"Segoe UI", 16};
  std::unique_ptr<Graphics::CSpriteBatch> sprites_;
};

/// A text that keeps its place at an edge, a corner or the middle of the picture, or of the camera's focus region.
class KvSceneControlStaticAutoPositioning : public KvSceneControlStatic {
 public:
  enum class EReferencePosition : uint32_t {
    TopLeft,
    TopRight,
    BottomLeft,
    BottomRight,
    MiddleRight,
    MiddleLeft,
    TopCenter,
    BottomCenter,
    Center,
  };

  static const CbRTTI RTTI;

  KvSceneControlStaticAutoPositioning() { SetAutoSizeToTextSize(true); }
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetReferencePosition(EReferencePosition position, bool relativeToFocusRegion);
  void SetOffset(const QPoint& offset) { offset_ = offset; }

  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;

 private:
  KvRect getArea() const;

  EReferencePosition reference_ = EReferencePosition::TopLeft;
  bool relativeToFocusRegion_ = false;
  QPoint offset_;
};
