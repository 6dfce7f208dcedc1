#include "view3d/markers/MarkerGroup.h"

#include <QString>

KvLight& KvMarkerGroup::addOwnLight(const CbVector3f& direction, KvColorRGBA color) {
  const auto light = std::make_shared<KvLight>(color, KvColorRGBA::c_BLACK, KvColorRGBA::c_BLACK);
  light->SetDirection(direction);
  ownLights_.push_back({light, nullptr});
  switchOwnLights(false);
  return *light;
}

void KvMarkerGroup::switchOwnLights(bool on) {
  int number = 0;
  for (SOwnLight& own : ownLights_) {
    KvLightObject& object = findOrMakeMember(own.object, QString("own light %1").arg(++number),
                                             [&] { return std::make_unique<KvLightObject>(own.light); });
    object.SetForceInit(false);  // else showing it would have all groups above initialised for each picture
    object.SetVisible(on);
  }
}

void KvMarkerGroup::removeMember(const QString& name) {
  if (KvSceneObject* const member = findMember(name)) RemoveItem(*member);
}

void KvMarkerGroup::showMember(Graphics::CDevice& device, KvSceneObject& member, bool visible) {
  member.SetVisible(visible);
  if (visible && member.GetForceInit()) member.Init(device);
}

int32_t KvMarkerGroup::BeginDraw(Graphics::CDevice& device) {
  const int32_t status = KvGroupObject::BeginDraw(device);
  switchOwnLights(true);
  return status;
}

int32_t KvMarkerGroup::EndDraw(Graphics::CDevice& device) {
  switchOwnLights(false);
  return KvGroupObject::EndDraw(device);
}
