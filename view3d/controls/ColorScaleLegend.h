#pragma once

#include <QString>
#include <vector>

#include "foundation/base/Color.h"
#include "foundation/base/ColorMap.h"
#include "view3d/controls/SceneControlStatic.h"
#include "view3d/textures/Texture2DObject.h"

/// An upright bar of colours with the values that they stand for. All settings count from the next CreateScale on.
///
/// The bar is the control's background. The texts are controls of their own, and the bar's texture is a view item; the
/// legend takes both out of the scene when it goes.
class KvColorScaleLegend : public KvSceneControlStatic {
 public:
  using EInterpolationMode = EHueInterpolation;
  enum class ETextSide : int32_t { Right = 0, Left = 1 };

  static const CbRTTI RTTI;

  ~KvColorScaleLegend() override;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Two colours at one value make a step.
  void AddColor(float value, KvColorRGBA color);
  /// A further text; it replaces the one at the same value and side.
  void SetTextAtPos(float value, const QString& text, ETextSide side);
  void SetFont(const QString& family, float size) { font_ = {family, size}; }
  void SetInterpolationMode(EInterpolationMode mode) { mode_ = mode; }
  /// For printf, with one floating-point conversion; any other gives "%4.2f mm".
  void SetLegendFormat(const QString& format) { legendFormat_ = format; }
  void SetSortAscending(bool smallestAtTop) { isAscending_ = smallestAtTop; }

  /// False, and nothing changes, without a scene or with fewer than two colours. Throws CbException for an unknown
  /// interpolation mode.
  virtual bool CreateScale();
  /// Destroys bar and texts.
  void Cleanup();

 private:
  struct SPoint {
    float value;
    KvColorRGBA color;
  };
  struct SExtraText {
    float value;
    QString text;
    ETextSide side;
  };

  virtual QString formatLegendEntry(float value) const;
  float getShare(float value) const;
  void fillTexture(const SPoint& from, const SPoint& to);
  void createLegendEntry(float value, const QString& text, ETextSide side);

  std::vector<SPoint> points_;  // by rising value
  std::vector<SExtraText> extraTexts_;
  Graphics::CTextFormatDesc font_{"Segoe UI", 7};
  QString legendFormat_;
  bool isAscending_ = true;
  EInterpolationMode mode_ = EInterpolationMode::Shorter;
  std::vector<KvObservablePointerWeak<KvSceneControlStatic>> entries_;
  KvObservablePointerWeak<KvTexture2DObject> bar_;
};
