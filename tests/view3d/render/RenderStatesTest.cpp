#include "view3d/render/RenderStates.h"

#include <gtest/gtest.h>

#include <QBuffer>

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Device.h"

namespace {

KvRenderStates MakeStates() {
  KvRenderStates states;
  states.GetRasterizerState().SetCullMode(Graphics::ECullMode::Front);
  states.GetBlendState() = Graphics::CBlendStateDesc::CreateAlphaBlending();
  states.GetDepthStencilState().back.pass = Graphics::EStencilOperation::Invert;
  return states;
}

TEST(RenderStates, AreCapturedAndPutBack) {
  Graphics::CDevice device(1, 1);
  KvRenderStates states = MakeStates();
  states.Enable(device, 7);
  {
    const KvRenderStatesGuard guard(device);
    KvRenderStates().Enable(device);
    EXPECT_EQ(device.GetStencilReference(), 0u);
  }
  KvRenderStates captured;
  captured.CaptureStates(device);
  EXPECT_EQ(captured, states);
  EXPECT_EQ(captured.GetStencilReference(), 7u);
  KvRenderStates other = captured;
  other.Enable(device, 8);
  EXPECT_EQ(other, captured) << "the stencil reference does not count";
}

TEST(RenderStates, AreStoredAndChecked) {
  QBuffer buffer;
  buffer.open(QIODevice::ReadWrite);
  CbStreamWriteBinary writer(buffer);
  MakeStates().Serialize(writer);
  buffer.seek(0);
  CbStreamReadBinary reader(buffer);
  KvRenderStates states;
  states.Serialize(reader);
  EXPECT_TRUE(buffer.atEnd());
  EXPECT_EQ(states, MakeStates());

  buffer.buffer()[12] = 99;  // the cull mode, behind two versions and the fill mode
  buffer.seek(0);
  EXPECT_THROW(states.Serialize(reader), CbExceptionStream);
}

}  // namespace
