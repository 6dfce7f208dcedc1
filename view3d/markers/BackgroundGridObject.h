#pragma once

#include <QString>
#include <array>
#include <functional>
#include <utility>
#include <vector>

#include "foundation/base/Color.h"
#include "view3d/markers/ScreenLinesObject.h"

/// Graph paper behind the scene. It lies in the plane of the screen, and its spacing counts in units of the world at
/// the camera's look-at point. Usually a view item.
///
/// Direction 0 is x, with the vertical lines and the horizontal axis; direction 1 is y. Each level has lines at a
/// multiple of the base spacing. Levels count from 0 to 9, of which nine are drawn; other indices throw
/// std::out_of_range.
class KvBackgroundGridObject : public KvScreenLinesObject {
 public:
  struct SLabelInfo {
    float spacing = 1;
    float depth = 0;
    KvColorRGBA color = KvColorRGBA::c_BLACK;
    std::function<QString(int multiple)> formatter;  ///< the text at that multiple of the spacing
  };

  static const CbRTTI RTTI;

  KvBackgroundGridObject();
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetSize(uint32_t direction, float spacing) { directions_.at(direction).spacing = spacing; }
  /// The number of levels that are drawn.
  uint32_t GetMaxLevel(uint32_t direction) const { return directions_.at(direction).levelCount; }
  void SetMaxLevel(uint32_t direction, uint32_t count) { directions_.at(direction).levelCount = count; }

  void SetColor(uint32_t level, uint32_t direction, KvColorRGBA color) { getLevel(level, direction).color = color; }
  void SetMod(uint32_t level, uint32_t direction, uint32_t multiple) { getLevel(level, direction).multiple = multiple; }
  void SetDepth(uint32_t level, uint32_t direction, float depth) { getLevel(level, direction).depth = depth; }
  /// A level is left out unless its lines are further apart.
  void SetMinDistance(uint32_t level, uint32_t direction, float pixels) {
    getLevel(level, direction).minDistance = pixels;
  }

  /// An axis line is as red, green and blue as it runs along x, y and z of the world.
  void SetShowAxes(uint32_t direction, bool show) { directions_.at(direction).showAxis = show; }
  void SetDepthAxes(uint32_t direction, float depth) { directions_.at(direction).axisDepth = depth; }
  /// Whether the origin stays in the middle of the picture instead of following that of the world.
  void SetFixedOrigin(bool fixed) { isOriginFixed_ = fixed; }

  /// The widest spacing first: the first one that fits twice into the picture is written.
  void SetLabels(std::vector<SLabelInfo> labels) { labels_ = std::move(labels); }
  /// At which edges labels stand.
  void SetLabelsLeft(bool on) { directions_[1].labelsAtStart = on; }
  void SetLabelsRight(bool on) { directions_[1].labelsAtEnd = on; }
  void SetLabelsTop(bool on) { directions_[0].labelsAtStart = on; }
  void SetLabelsBottom(bool on) { directions_[0].labelsAtEnd = on; }
  /// On which side of their lines.
  void SetLabelsBeforeLine(bool on) { directions_[0].labelsBeforeLine = on; }
  void SetLabelsAboveLine(bool on) { directions_[1].labelsBeforeLine = on; }

  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;

 private:
  static constexpr float c_defaultDepth = 1;  // in perspective, whole scenes lie just before the far plane

  struct SLevel {
    KvColorRGBA color;
    uint32_t multiple = 0;
    float depth = c_defaultDepth, minDistance = 5;
  };
  struct SDirection {
    float spacing = 0.4f;
    uint32_t levelCount = 3;
    std::array<SLevel, 10> levels;
    bool showAxis = true;
    float axisDepth = c_defaultDepth;
    bool labelsAtStart = false, labelsAtEnd = false, labelsBeforeLine = false;
  };

  SLevel& getLevel(uint32_t level, uint32_t direction) { return directions_.at(direction).levels.at(level); }
  void layOutLines(const KvBoundingBox3D& area, float pixelSize, const CbMatrix4Rf& view);
  void drawLabels(Graphics::CDevice& device, float pixelSize, const KvBoundingBox3D& visible);

  std::array<SDirection, 2> directions_;
  std::vector<SLabelInfo> labels_;
  bool isOriginFixed_ = false;
};
