#pragma once

#include <cstdint>

class QString;

namespace Graphics {
class CDevice;
class CTexture2D;
}  // namespace Graphics

/// Writes what the device holds just now into the file `name` + ".png", to be looked at. These may be called between
/// any two draws and change nothing on the device. Of bound targets they show the viewport. When anything fails there
/// is no file, and only ExtendedSaveDepthTexture throws.
class KvDebugSaveRenderBuffer {
 public:
  static void ExtendedSaveCurrentRenderTarget(Graphics::CDevice& device, const QString& name);
  static void SaveTexture(Graphics::CDevice& device, const QString& name, const Graphics::CTexture2D& texture);
  /// For one float a texel: from blue for the smallest value to red for the largest.
  static void ExtendedSaveDepthTexture(Graphics::CDevice& device, const QString& name,
                                       const Graphics::CTexture2D& texture);
  /// On white: greys that spread the depths above 0.97, where a perspective has most of a scene. Else all colours from
  /// blue to red for every 0.05 of depth.
  static void ExtendedSaveZBuffer(Graphics::CDevice& device, const QString& name, bool whiteBackground);
  /// Under the mask 0 is black, 1 blue, 2 cyan, 3 lime, 4 dark green, 5 yellow, 6 orange, and the mask itself white.
  /// 60 to 63 and 123 to 126 have colours too; all other values are dark goldenrod.
  static void ExtendedSaveStencilBuffer(Graphics::CDevice& device, const QString& name, uint8_t readMask);
};
