#include "view3d/markers/RulerObject.h"

#include <algorithm>
#include <cmath>

#include "foundation/base/Exception.h"
#include "foundation/base/StreamChecks.h"
#include "view3d/cameras/Camera.h"
#include "view3d/markers/PixelFrame.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvRulerObject::RTTI{"KvRulerObject", {&KvSceneObject::RTTI}, CreateObject<KvRulerObject>};

namespace {

// All in pixels.
constexpr float c_longestBar = 240;
constexpr float c_fontSize = 9, c_textIndent = -4, c_textLift = 12;

}  // namespace

KvRulerObject::KvRulerObject() : KvScreenLinesObject(c_fontSize) {}

void KvRulerObject::SetRepeat(uint32_t segments) {
  repeat_ = segments;
  Update();
}

void KvRulerObject::SetOrigin(uint32_t fromLeft, uint32_t fromBottom) {
  originX_ = fromLeft;
  originY_ = fromBottom;
}

void KvRulerObject::layOutLines(const CbVector2f& start, float step) {
  lines_.Clear();
  const float segments = std::min(float(repeat_), std::floor(c_longestBar / step));
  if (segments < 1) return;
  const float length = segments * step, halfTick = float(height_) / 2;
  lines_.Add({start.x, start.y, depth_}, {start.x + length, start.y, depth_}, color_);
  const int gaps = int(std::min(segments, c_longestBar));  // more ticks than pixels would show nothing new
  for (int i = 0; i <= gaps; ++i) {
    const float x = start.x + length * float(i) / float(gaps);
    lines_.Add({x, start.y + halfTick, depth_}, {x, start.y - halfTick, depth_}, color_);
  }
}

int32_t KvRulerObject::Draw(Graphics::CDevice& device, bool transparentPass) {
  const KvCamera* const camera = GetSceneGraph()->GetActiveCamera();
  if (!camera || GetForceInit()) return 0;
  const float step = width_ / camera->GetPixelSize(), length = float(repeat_) * step;
  if (!(step > 0)) return 0;

  const CPixelFrame frame(device, *GetSceneGraph(), *camera);
  if (showText_ && length < c_longestBar && !transparentPass) {
    const float x = float(originX_) + c_textIndent;
    const float y = camera->GetHeight() - (float(height_) + c_textLift) - (float(originY_) - c_defaultOrigin);
    writer_->Write(device, {{"0", {x, y}, KvColorRGBA::c_WHITE}, {rightText_, {x + length, y}, KvColorRGBA::c_WHITE}});
  }
  layOutLines(CbVector2f{float(originX_), float(originY_)} - frame.GetHalfSize(), step);
  return KvScreenLinesObject::Draw(device, transparentPass);
}

void KvRulerObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvSceneObject::Serialize(stream);
  stream.Write(GetName());
  stream.Write(height_);
  stream.Write(width_);
  stream.Write(repeat_);
  stream.Write(originX_);
  stream.Write(originY_);
  stream.Write(color_);
  stream.Write(depth_);
  stream.Write(showText_);
  stream.Write(rightText_);
}

void KvRulerObject::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvSceneObject::Serialize(stream);
  SetName(stream.Read<QString>());
  height_ = stream.Read<uint32_t>();
  width_ = ReadFinite(stream, "The width of a ruler is not finite.");
  repeat_ = stream.Read<uint32_t>();
  originX_ = stream.Read<uint32_t>();
  originY_ = stream.Read<uint32_t>();
  color_ = stream.Read<KvColorRGBA>();
  depth_ = ReadFinite(stream, "The depth of a ruler is not finite.");
  showText_ = stream.Read<bool>();
  rightText_ = stream.Read<QString>();
}
