#include "view3d/render/Shader.h"

#include "foundation/base/StreamBinary.h"

const CbRTTI KvShader::RTTI{"KvShader", {&KvSceneObject::RTTI}};

KvShader::KvShader() {
  SetName("shader object");
  SetVisible(false);
  Unobserve(GetTransformation(), EMessage::Changed);  // a shader's transformation is not used
}

void KvShader::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(1);
  KvSceneObject::Serialize(stream);
}

void KvShader::Serialize(CbStreamReadBinary& stream) {
  const uint32_t version = stream.ReadAndCompareVersion(1);
  KvSceneObject::Serialize(stream);
  if (version == 0) stream.Read<uint32_t>();
}
