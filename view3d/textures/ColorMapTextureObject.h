#pragma once

#include <memory>

#include "view3d/textures/Texture2DObject.h"

class KvColorTable;

/// One row of texels that samples a colour table evenly from the start of its range, so that programs can look the
/// colour of a value up. After changing the table call Update.
///
/// The table is not stored, and Init makes the texels from it: after reading, fill it again.
class KvColorMapTextureObject : public KvTexture2DObject {
 public:
  static const CbRTTI RTTI;

  KvColorMapTextureObject() : KvColorMapTextureObject(1, false) {}
  /// With border texels the first and the last one hold the colours for values below and above the range.
  KvColorMapTextureObject(uint32_t width, bool borderTexels);  ///< with a new table of that size
  KvColorMapTextureObject(std::shared_ptr<KvColorTable> table, uint32_t width, bool borderTexels);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  const std::shared_ptr<KvColorTable>& GetColorTable() const { return table_; }

  int32_t Init(Graphics::CDevice& device) override;

 private:
  std::shared_ptr<KvColorTable> table_;
  bool hasBorderTexels_;
};
