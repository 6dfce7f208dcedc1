#include "view3d/controls/ColorScaleLegend.h"

#include <QImage>
#include <QPoint>
#include <algorithm>
#include <memory>
#include <utility>

#include "foundation/base/Exception.h"
#include "foundation/base/NumberFormat.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvColorScaleLegend::RTTI{
    "KvColorScaleLegend", {&KvSceneControlStatic::RTTI}, CreateObject<KvColorScaleLegend>};

KvColorScaleLegend::~KvColorScaleLegend() { Cleanup(); }

void KvColorScaleLegend::AddColor(float value, KvColorRGBA color) {
  if (IsFinite(value)) points_.insert(std::ranges::upper_bound(points_, value, {}, &SPoint::value), {value, color});
}

void KvColorScaleLegend::SetTextAtPos(float value, const QString& text, ETextSide side) {
  const auto known = std::ranges::find_if(
      extraTexts_, [&](const SExtraText& extra) { return extra.value == value && extra.side == side; });
  if (known == extraTexts_.end()) {
    extraTexts_.push_back({value, text, side});
  } else {
    known->text = text;
  }
}

QString KvColorScaleLegend::formatLegendEntry(float value) const {
  return FormatNumbers(legendFormat_, "%4.2f mm", {value});
}

void KvColorScaleLegend::Cleanup() {
  for (const auto& entry : entries_) {
    if (entry && entry->GetSceneGraph()) entry->GetSceneGraph()->RemoveControl(*entry);
  }
  entries_.clear();
  if (bar_ && bar_->GetFather()) bar_->GetFather()->RemoveItem(*bar_);
}

bool KvColorScaleLegend::CreateScale() {
  if (points_.size() < 2 || !GetSceneGraph()) return false;
  if (mode_ > EInterpolationMode::Rising) throw CbException("The legend's interpolation mode is unknown.");
  Cleanup();
  bar_ = &GetSceneGraph()->AppendViewItem(
      std::make_unique<KvTexture2DObject>(1, uint32_t(std::max(GetSize().height(), 1))));
  bar_->SetFilter(Graphics::ETextureFilter::Linear);
  SetTextBackgroundTexture(bar_.Get());
  SetVisible(true);

  for (size_t i = 0; i < points_.size(); ++i) {
    createLegendEntry(points_[i].value, formatLegendEntry(points_[i].value), ETextSide::Right);
    if (i > 0) fillTexture(points_[i - 1], points_[i]);
  }
  for (const auto& [value, text, side] : extraTexts_) createLegendEntry(value, text, side);
  return true;
}

/// From 0 at the smallest value to 1 at the largest; 0 when both are the same.
float KvColorScaleLegend::getShare(float value) const {
  const float min = points_.front().value, range = points_.back().value - min;
  const float share = (value - min) / range;
  return IsFinite(share) ? share : 0;
}

void KvColorScaleLegend::fillTexture(const SPoint& from, const SPoint& to) {
  QImage& texels = bar_->GetTexelArray();
  const int height = texels.height();
  const float first = getShare(from.value), last = getShare(to.value);
  const KvColorMap colors(first, last, from.color, to.color, mode_);
  for (int row = int(first * float(height)); row < int(last * float(height)); ++row) {
    texels.setPixel(0, isAscending_ ? row : height - row - 1, colors.GetColorValue(float(row) / float(height)).value);
  }
}

void KvColorScaleLegend::createLegendEntry(float value, const QString& text, ETextSide side) {
  constexpr int c_gap = 4;                // pixels between bar and text
  constexpr float c_halfLine = 2.0f / 3;  // of the font size
  constexpr float c_farOutside = 1000;    // bar heights; keeps a stray value within the range of an int
  auto entry = std::make_unique<KvSceneControlStatic>();
  entry->SetText(text);
  entry->SetTextFormat(font_);
  entry->SetTextColor(KvColorRGBA::c_BLACK);
  entry->SetTextOffset({0, -int(font_.size * c_halfLine)});
  entry->SetSize(2 * entry->GetSize().width(), entry->GetSize().height());

  const bool isLeft = side == ETextSide::Left;
  const float share = std::clamp(getShare(value), -c_farOutside, c_farOutside);
  const QPoint offset(isLeft ? -entry->GetSize().width() - c_gap : GetSize().width() + c_gap,
                      int(float(GetSize().height()) * (isAscending_ ? share : 1 - share)));
  entry->SetTextAlignment(isLeft ? Graphics::ETextAlignment::TopRight : Graphics::ETextAlignment::TopLeft);
  entry->SetPosition(GetAbsolutePosition() + offset);
  entries_.emplace_back(&GetSceneGraph()->AppendControl(std::move(entry)));
}
