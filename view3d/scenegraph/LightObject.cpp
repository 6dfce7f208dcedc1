#include "view3d/scenegraph/LightObject.h"

#include <algorithm>
#include <ostream>

#include "foundation/base/StreamBinary.h"
#include "foundation/base/Text.h"

const CbRTTI KvLightObject::RTTI{"KvLightObject", {&KvSceneObject::RTTI}, CreateObject<KvLightObject>};

KvLightObject::KvLightObject(std::shared_ptr<KvLight> light) : light_(std::move(light)) {}

void KvLightObject::AddOccluderObject(KvSceneObject& object) {
  if (std::find(occluders_.begin(), occluders_.end(), &object) == occluders_.end()) occluders_.emplace_back(&object);
}

KvSceneObjectList KvLightObject::GetOccluders() const {
  KvSceneObjectList objects;
  for (const auto& occluder : occluders_) {
    if (occluder) objects.push_back(occluder.Get());
  }
  return objects;
}

int32_t KvLightObject::Draw(Graphics::CDevice&, bool) { return 0; }

void KvLightObject::Dump(std::ostream& stream, uint32_t depth) const {
  static constexpr const char* c_types[] = {"Point", "Spot", "Directional", ""};
  const std::string indent = getIndent(depth);
  const auto vector = [](const CbVector3f& v) { return Text("[%.2f, %.2f, %.2f]", v.x, v.y, v.z).toStdString(); };

  stream << indent << "\n"
         << indent << "-\tBeleuchtungsquelle:\t" << c_types[std::min(static_cast<uint32_t>(light_->GetType()), 3u)]
         << "\n"
         << indent << "\tRichtung:\t\t\t" << vector(light_->GetDirection()) << "\n"
         << indent << "\tPosition:\t\t\t" << vector(light_->GetPosition()) << "\n"
         << indent << "\tDiffuse Farbe:\t\t" << light_->GetDiffuseColor().ToString() << "\n"
         << indent << "\tSpekulare Farbe:\t" << light_->GetSpecularColor().ToString() << "\n"
         << indent << "\tAmbiente Farbe:\t\t" << light_->GetAmbientColor().ToString() << "\n"
         << indent << "\tAktiv:\t\t\t\t" << (IsVisible() ? "ja" : "nein") << "\n"
         << indent << "\tptr:\t\t\t\t" << static_cast<const void*>(this) << "\n";
}

void KvLightObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvSceneObject::Serialize(stream);
  light_->Serialize(stream);
  stream.Write(int32_t{1});  // ownership flag: the object owns its light
}

void KvLightObject::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvSceneObject::Serialize(stream);
  light_->Serialize(stream);
  stream.Read<int32_t>();
}
