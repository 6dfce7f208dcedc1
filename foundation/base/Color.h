#pragma once

#include <QString>
#include <array>
#include <cstdint>
#include <string>

#include "foundation/base/StreamBinary.h"

/// A colour as the word 0xAARRGGBB, on the processor and in textures (bytes B, G, R, A; `QImage::Format_ARGB32`).
struct KvColorRGBA {
  uint32_t value = 0;

  constexpr uint8_t GetRed() const { return uint8_t(value >> 16); }
  constexpr uint8_t GetGreen() const { return uint8_t(value >> 8); }
  constexpr uint8_t GetBlue() const { return uint8_t(value); }
  constexpr uint8_t GetAlpha() const { return uint8_t(value >> 24); }
  constexpr std::array<float, 4> GetFloats() const {  // red, green, blue, alpha from 0 to 1
    return {float(GetRed()) / 255, float(GetGreen()) / 255, float(GetBlue()) / 255, float(GetAlpha()) / 255};
  }
  std::string ToString() const { return QString::asprintf("%08X", value).toStdString(); }  // AARRGGBB
  constexpr bool operator==(const KvColorRGBA&) const = default;

  /// From 0..1 to a byte, clamped and rounded; not a number is 0.
  static constexpr uint8_t ConvertToUInt8(float channel) {
    return channel >= 1 ? 255 : channel > 0 ? uint8_t(channel * 255 + 0.5f) : 0;
  }
  static constexpr KvColorRGBA ConvertToUInt32(float r, float g, float b, float a) {
    return {uint32_t(ConvertToUInt8(a)) << 24 | uint32_t(ConvertToUInt8(r)) << 16 | uint32_t(ConvertToUInt8(g)) << 8 |
            uint32_t(ConvertToUInt8(b))};
  }
  /// a + (b - a) t in all four channels.
  static constexpr KvColorRGBA InterpolateRGB(KvColorRGBA a, KvColorRGBA b, float t) {
    const std::array<float, 4> from = a.GetFloats(), to = b.GetFloats();
    const auto mix = [&](size_t i) { return from[i] + (to[i] - from[i]) * t; };
    return ConvertToUInt32(mix(0), mix(1), mix(2), mix(3));
  }

  static const KvColorRGBA c_BLACK, c_WHITE, c_RED, c_GREEN, c_LIME, c_BLUE, c_YELLOW, c_CYAN, c_MAGENTA, c_GRAY,
      c_DIMGRAY, c_LIGHTGRAY, c_WHITESMOKE, c_DARKBLUE, c_DARKGREEN, c_DARKGOLDENROD, c_GOLD, c_GOLDENROD,
      c_MEDIUMSEAGREEN, c_FORESTGREEN, c_ORANGE, c_ORANGERED, c_ROYALBLUE, c_LIGHTSKYBLUE, c_BROWN, c_PLUM, c_INDIGO,
      c_MEDIUMORCHID;
};

inline constexpr KvColorRGBA KvColorRGBA::c_BLACK{0xFF000000};
inline constexpr KvColorRGBA KvColorRGBA::c_WHITE{0xFFFFFFFF};
inline constexpr KvColorRGBA KvColorRGBA::c_RED{0xFFFF0000};
inline constexpr KvColorRGBA KvColorRGBA::c_GREEN{0xFF008000};
inline constexpr KvColorRGBA KvColorRGBA::c_LIME{0xFF00FF00};
inline constexpr KvColorRGBA KvColorRGBA::c_BLUE{0xFF0000FF};
inline constexpr KvColorRGBA KvColorRGBA::c_YELLOW{0xFFFFFF00};
inline constexpr KvColorRGBA KvColorRGBA::c_CYAN{0xFF00FFFF};
inline constexpr KvColorRGBA KvColorRGBA::c_MAGENTA{0xFFFF00FF};
inline constexpr KvColorRGBA KvColorRGBA::c_GRAY{0xFF808080};
inline constexpr KvColorRGBA KvColorRGBA::c_DIMGRAY{0xFF696969};
inline constexpr KvColorRGBA KvColorRGBA::c_LIGHTGRAY{0xFFD3D3D3};
inline constexpr KvColorRGBA KvColorRGBA::c_WHITESMOKE{0xFFF5F5F5};
inline constexpr KvColorRGBA KvColorRGBA::c_DARKBLUE{0xFF00008B};
inline constexpr KvColorRGBA KvColorRGBA::c_DARKGREEN{0xFF006400};
inline constexpr KvColorRGBA KvColorRGBA::c_DARKGOLDENROD{0xFFB8860B};
inline constexpr KvColorRGBA KvColorRGBA::c_GOLD{0xFFFFD700};
inline constexpr KvColorRGBA KvColorRGBA::c_GOLDENROD{0xFFDAA520};
inline constexpr KvColorRGBA KvColorRGBA::c_MEDIUMSEAGREEN{0xFF3CB371};
inline constexpr KvColorRGBA KvColorRGBA::c_FORESTGREEN{0xFF228B22};
inline constexpr KvColorRGBA KvColorRGBA::c_ORANGE{0xFFFFA500};
inline constexpr KvColorRGBA KvColorRGBA::c_ORANGERED{0xFFFF4500};
inline constexpr KvColorRGBA KvColorRGBA::c_ROYALBLUE{0xFF4169E1};
inline constexpr KvColorRGBA KvColorRGBA::c_LIGHTSKYBLUE{0xFF87CEFA};
inline constexpr KvColorRGBA KvColorRGBA::c_BROWN{0xFFA52A2A};
inline constexpr KvColorRGBA KvColorRGBA::c_PLUM{0xFFDDA0DD};
inline constexpr KvColorRGBA KvColorRGBA::c_INDIGO{0xFF4B0082};
inline constexpr KvColorRGBA KvColorRGBA::c_MEDIUMORCHID{0xFFBA55D3};

template <>
inline constexpr bool c_isStoredRaw<KvColorRGBA> = true;  // inside raw blocks a colour is its word alone

template <>
struct CbStored<KvColorRGBA> {
  static void Write(CbStreamWriteBinary& stream, KvColorRGBA color) {
    stream.WriteVersion(0);
    stream.Write(color.value);
  }
  static KvColorRGBA Read(CbStreamReadBinary& stream) {
    stream.ReadAndCompareVersion(0);
    return {stream.Read<uint32_t>()};
  }
};
