#include "view3d/markers/BackgroundGridObject.h"

#include <algorithm>
#include <cmath>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/ViewSnapshot.h"
#include "view3d/cameras/Camera.h"
#include "view3d/markers/TextWriter.h"
#include "view3d/scenegraph/SceneGraph.h"

#include <climits>
#include <numeric>

using Graphics::ETransform;

const CbRTTI KvBackgroundGridObject::RTTI{
    "KvBackgroundGridObject", {&KvSceneObject::RTTI}, CreateObject<KvBackgroundGridObject>};

namespace {

constexpr float c_fontSize = 12;
constexpr float c_margin = 5;  // pixels
constexpr uint32_t c_drawnLevels = 9;

/// The numbers of the multiples of the spacing within the area. None when they would lie within one pixel.
std::vector<int> FindMultiples(const KvBoundingBox3D& area, int axis, float spacing, float pixelSize) {
  const double first = std::ceil(double(area.GetMin()[axis]) / spacing);
  const double last = std::floor(double(area.GetMax()[axis]) / spacing);
  if (!(spacing >= pixelSize && first > INT_MIN && last < INT_MAX && first <= last)) return {};
  std::vector<int> multiples(static_cast<size_t>(last - first + 1));
  std::iota(multiples.begin(), multiples.end(), static_cast<int>(first));
  return multiples;
}

}  // namespace

KvBackgroundGridObject::KvBackgroundGridObject() : KvScreenLinesObject(c_fontSize) {
  for (SDirection& direction : directions_) {
    direction.levels[0] = {.color = KvColorRGBA::ConvertToUInt32(0.2f, 0.2f, 0.2f, 1), .multiple = 1};
    direction.levels[1] = {.color = KvColorRGBA::ConvertToUInt32(0.6f, 0.6f, 0.6f, 1), .multiple = 10};
    direction.levels[2] = {.color = KvColorRGBA::c_WHITE, .multiple = 100};
  }
}

void KvBackgroundGridObject::layOutLines(const KvBoundingBox3D& area, float pixelSize, const CbMatrix4Rf& view) {
  const auto addLine = [&](int axis, float place, float depth, KvColorRGBA color) {
    CbVector3f from = area.GetMin(), to = area.GetMax();
    from[axis] = to[axis] = place;
    from.z = to.z = depth;
    lines_.Add(from, to, color);
  };
  lines_.Clear();
  for (uint32_t i = 0; i < c_drawnLevels; ++i) {
    for (int axis = 0; axis < 2; ++axis) {
      const SDirection& direction = directions_[size_t(axis)];
      const SLevel& level = direction.levels[i];
      const float spacing = float(level.multiple) * direction.spacing;
      if (i >= direction.levelCount || !(spacing > level.minDistance * pixelSize)) continue;
      for (const int n : FindMultiples(area, axis, spacing, pixelSize))
        addLine(axis, float(n) * spacing, level.depth, level.color);
    }
  }
  for (int axis = 0; axis < 2; ++axis) {
    const SDirection& direction = directions_[size_t(axis)];
    const int across = 1 - axis;
    if (!direction.showAxis || area.GetMin()[across] >= 0 || area.GetMax()[across] <= 0) continue;
    const CbVector3f along = view.GetTransposed().GetRow(axis);
    addLine(across, 0, direction.axisDepth,
            KvColorRGBA::ConvertToUInt32(std::abs(along.x), std::abs(along.y), std::abs(along.z), 1));
  }
}

void KvBackgroundGridObject::drawLabels(Graphics::CDevice& device, float pixelSize, const KvBoundingBox3D& visible) {
  const auto isUsable = [](const SLabelInfo& info) { return info.spacing > 0 && info.formatter; };
  auto level = std::ranges::find_if(labels_, [&](const SLabelInfo& info) {
    return isUsable(info) && 2 * info.spacing < std::min(visible.GetWidth(), visible.GetHeight());
  });
  if (level == labels_.end()) level = std::ranges::find_if(labels_, isUsable);
  if (level == labels_.end()) return;

  const CbVector3f picture = visible.GetSize() / pixelSize;
  std::vector<CTextWriter::SText> texts;
  for (int axis = 0; axis < 2; ++axis) {
    const SDirection& direction = directions_[size_t(axis)];
    const int across = 1 - axis;
    if (!direction.labelsAtStart && !direction.labelsAtEnd) continue;
    for (const int n : FindMultiples(visible, axis, level->spacing, pixelSize)) {
      const QString text = level->formatter(n);
      const CbVector2f measured = writer_->Measure(text);
      const CbVector3f size{measured.x, measured.y, 0};
      const float fromMin = (float(n) * level->spacing - visible.GetMin()[axis]) / pixelSize;
      const float line = axis == 0 ? fromMin : picture.y - fromMin;
      const auto addAt = [&](float place) {
        CbVector3f corner;
        corner[axis] = direction.labelsBeforeLine ? line - c_margin - size[axis] : line + c_margin;
        corner[across] = place;
        texts.push_back({text, {corner.x, corner.y}, level->color, level->depth});
      };
      if (direction.labelsAtStart) addAt(c_margin);
      if (direction.labelsAtEnd) addAt(picture[across] - c_margin - size[across]);
    }
  }
  writer_->Write(device, texts);
}

int32_t KvBackgroundGridObject::Draw(Graphics::CDevice& device, bool transparentPass) {
  const KvCamera* const camera = GetSceneGraph()->GetActiveCamera();
  if (!camera || GetForceInit()) return 0;
  const float pixelSize = camera->GetPixelSize();
  if (!(pixelSize > 0)) return 0;
  const CbMatrix4Rf& view = camera->GetViewMatrix();
  const CbVector3f inPlane{1, 1, 0};
  const CbVector3f origin = isOriginFixed_ ? CbVector3f{} : view.GetTranslation() * inPlane;
  const CbVector3f half = CbVector3f{camera->GetWidth(), camera->GetHeight(), 0} * (pixelSize / 2);

  if (!transparentPass) {
    const CbVector3f inner = half - inPlane * (c_margin * pixelSize);
    drawLabels(device, pixelSize, {-half - origin, half - origin});
    layOutLines({-inner - origin, inner - origin}, pixelSize, view);
  }
  const Graphics::CViewSnapshot snapshot(device);
  device.SetTransform(ETransform::View, CbMatrix4Rf::CreateTranslation(origin));
  device.SetTransform(ETransform::Projection, CbMatrix4Rf::CreateScaling({1 / half.x, 1 / half.y, 1}));
  return KvScreenLinesObject::Draw(device, transparentPass);
}
