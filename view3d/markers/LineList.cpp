#include "view3d/markers/LineList.h"

#include <utility>

#include "foundation/graphics/Device.h"

#include "foundation/graphics/Resources.h"

using namespace Graphics;

const CVertexDeclaration& CLineList::GetVertexDeclaration() {
  static const CVertexDeclaration declaration{{VertexUsage::Position, 0, VertexFormat::Float3},
                                              {VertexUsage::Normal, 0, VertexFormat::Float3},
                                              {VertexUsage::Color, 0, VertexFormat::Color}};
  return declaration;
}

void CLineList::Add(const CbVector3f& from, const CbVector3f& to, KvColorRGBA fromColor, KvColorRGBA toColor) {
  constexpr CbVector3f c_normal{0, 0, 1};
  vertices_.push_back({from, c_normal, fromColor});
  vertices_.push_back({to, c_normal, toColor});
  isBufferStale_ = true;
}

void CLineList::Draw(CDevice& device) {
  if (vertices_.empty()) return;
  const auto count = static_cast<uint32_t>(vertices_.size());
  const size_t bytes = count * sizeof(SVertex);
  if (!buffer_ || buffer_->GetSize() < bytes) {
    buffer_ = device.CreateVertexBuffer(GetVertexDeclaration(), count);
    isBufferStale_ = true;
  }
  if (std::exchange(isBufferStale_, false)) device.WriteBuffer(*buffer_, vertices_.data(), bytes);
  device.Draw(ETopology::Lines, *buffer_, count);
}
