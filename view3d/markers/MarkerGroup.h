#pragma once

#include <memory>
#include <vector>

#include "foundation/base/Color.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/LightObject.h"

/// A composite that may have lights of its own. They shine from BeginDraw to EndDraw only, and so on nothing but its
/// members.
class KvMarkerGroup : public KvGroupObject {
 public:
  int32_t BeginDraw(Graphics::CDevice& device) override;
  int32_t EndDraw(Graphics::CDevice& device) override;

 protected:
  /// Directional, with neither highlight nor ambient light.
  KvLight& addOwnLight(const CbVector3f& direction, KvColorRGBA color = KvColorRGBA::c_WHITE);
  void switchOwnLights(bool on);

  /// Destroys the member of that name, if there is one.
  void removeMember(const QString& name);
  /// For BeginDraw, when the group's Init is over: a member that appears is ready for this very picture.
  static void showMember(Graphics::CDevice& device, KvSceneObject& member, bool visible);

 private:
  struct SOwnLight {
    std::shared_ptr<KvLight> light;
    KvObservablePointerWeak<KvLightObject> object;
  };

  std::vector<SOwnLight> ownLights_;
};
