#pragma once

#include <cstdint>
#include <limits>
#include <span>
#include <vector>

#include "foundation/base/StreamBinary.h"

/// A grid of bytes or colours: x runs fastest, then y, then z. New elements are zero.
template <class T>
class KvArray3D {
 public:
  KvArray3D() = default;
  KvArray3D(uint32_t width, uint32_t height, uint32_t depth)
      : width_(width), height_(height), depth_(depth), elements_(size_t(width) * height * depth) {}
  bool operator==(const KvArray3D&) const = default;

  uint32_t GetWidth() const { return width_; }
  uint32_t GetHeight() const { return height_; }
  uint32_t GetDepth() const { return depth_; }
  T& operator()(uint32_t x, uint32_t y, uint32_t z) { return elements_[getIndex(x, y, z)]; }
  const T& operator()(uint32_t x, uint32_t y, uint32_t z) const { return elements_[getIndex(x, y, z)]; }
  std::span<T> GetElements() { return elements_; }
  std::span<const T> GetElements() const { return elements_; }

  void Serialize(CbStreamWriteBinary& stream) const {
    stream.WriteVersion(0);
    for (const uint32_t number : {width_, height_, depth_, uint32_t{sizeof(T)}}) stream.Write(number);
    stream.WriteArray(elements_);
  }
  /// A damaged record throws and leaves the grid as it was.
  void Serialize(CbStreamReadBinary& stream) {
    stream.ReadAndCompareVersion(0);
    const auto [width, height, depth, elementSize] = stream.Read<std::array<uint32_t, 4>>();
    if (elementSize != sizeof(T) || double(width) * height * depth > std::numeric_limits<uint32_t>::max()) {
      throw CbExceptionStream("A stored grid has an impossible size.");
    }
    elements_ = stream.ReadArray<T>(width * height * depth);
    width_ = width;
    height_ = height;
    depth_ = depth;
  }

 private:
  size_t getIndex(uint32_t x, uint32_t y, uint32_t z) const { return (size_t(z) * height_ + y) * width_ + x; }

  uint32_t width_ = 0, height_ = 0, depth_ = 0;
  std::vector<T> elements_;
};
