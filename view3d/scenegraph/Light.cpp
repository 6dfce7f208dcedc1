#include "view3d/scenegraph/Light.h"

#include "foundation/base/StreamBinary.h"

KvLight::KvLight(KvColorRGBA diffuse, KvColorRGBA specular, KvColorRGBA ambient) {
  parameters_.diffuse = diffuse;
  parameters_.specular = specular;
  parameters_.ambient = ambient;
}

void KvLight::Default() {
  const CbVector3f direction = direction_, position = position_;
  *this = {};
  direction_ = direction;
  position_ = position;
}

void KvLight::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.WriteBuffer(&parameters_, sizeof parameters_);
  stream.Write(int32_t{cameraLight_});
  stream.Write(direction_);
  stream.Write(position_);
  stream.Write(twoSided_);
}

void KvLight::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  stream.ReadBuffer(&parameters_, sizeof parameters_);
  cameraLight_ = stream.Read<int32_t>() != 0;
  direction_ = stream.Read<CbVector3f>();
  position_ = stream.Read<CbVector3f>();
  twoSided_ = stream.Read<bool>();
}
