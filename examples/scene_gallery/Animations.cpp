// Things that move by themselves, and ready-made objects.

#include <cmath>

#include "examples/scene_gallery/Gallery.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/HermiteSpline.h"
#include "foundation/shapes/Plane.h"
#include "view3d/effects/EffectPhongTweening.h"
#include "view3d/tools/AnimatedObjectKeyFrame.h"
#include "view3d/tools/SceneObjectFactory.h"
#include "view3d/tools/TweeningAnimation.h"

using Geometry::EPrimitiveType;

namespace {

/// A cube that tumbles from ball to ball.
void KeyFrames(CStage& stage) {
  const auto motion = std::make_shared<KvAnimatedObjectKeyFrameObject>();
  motion->SetAnimationDest(stage.AddMesh(MakeShape(EPrimitiveType::Cube, {5, 5, 5}), KvColorRGBA::c_GOLD));
  motion->SetEndlessAnimation(true);
  const CbVector3f places[] = {{0, 0, 0}, {15, 0, 8}, {0, -15, 0}, {-15, 0, 8}};
  for (const CbVector3f& place : places) {
    KvSceneObjectFactory::Create(stage, KvColorRGBA::c_ROYALBLUE, place, 2, EPrimitiveType::Sphere);
    const CbMatrix4Rf key =
        CbMatrix4Rf::CreateRotation({0, 1, 1}, place.x / 10) * CbMatrix4Rf::CreateTranslation(place);
    motion->AppendKeyFrame(KvTransformation(key), KvAnimatedObjectKeyFrame::EContinuity::Smooth, 1000);
  }
  stage.GetDriver().AddAnimation(motion);
  stage.LookFrom();
}

/// Runs a tweening animation there and back.
class CPulse : public KvAnimatedObject {
 public:
  explicit CPulse(KvTweeningAnimation& tweening) : tweening_(tweening) {
    SetAnimationLength(3000);
    SetEndlessAnimation(true);
    continueAnimation(0);
  }

 protected:
  void continueAnimation(float t) override { tweening_.SetTime((1 + std::cos(2 * c_pi * t)) / 2); }

 private:
  KvTweeningAnimation& tweening_;
};

/// A ball that gets a waist and loses it again.
void Tweening(CStage& stage) {
  auto& ball = stage.AddMesh(Geometry::MakePrimitive(EPrimitiveType::Sphere), KvColorRGBA::c_ORANGERED);
  std::vector<CbVector3f> targets;
  for (const CbVector3f& p : ball.GetData()->GetPositions()) {
    const float width = 0.4f + 4 * p.z * p.z;
    targets.push_back({p.x * width, p.y * width, p.z});
  }
  auto& tweening = stage.Keep<KvTweeningAnimation>(ball, targets, &stage.AddToView<KvEffectPhongTweening>());
  stage.GetDriver().AddAnimation(std::make_shared<CPulse>(tweening));
  stage.LookFrom();
}

void Factory(CStage& stage) {
  using KvSceneObjectFactory::Create;
  Create(stage, KvPlane(CbVector3f{0, 0, 1}, 0), 12, true);
  const auto spline = std::make_shared<KvHermiteSpline>();
  const CbVector3f points[] = {{-10, 0, 2}, {-4, 0, 12}, {4, 0, 3}, {10, 0, 12}};
  for (const CbVector3f& point : points) {
    spline->AppendControlVertex(point);
    Create(stage, KvColorRGBA::c_ORANGERED, point, 1.5f, EPrimitiveType::Sphere);
  }
  Create(stage, KvColorRGBA::c_ROYALBLUE, spline);
  Create(stage, {0x80FFD700},
         std::make_shared<Geometry::CTriangulation>(MakeShape(EPrimitiveType::Cube, {5, 5, 5}, {-4, 0, 12})));
  stage.LookFrom();
}

const SGalleryEntries c_entries{
    {"animation_key_frames", KeyFrames},
    {"animation_tweening", Tweening},
    {"object_factory", Factory},
};

}  // namespace
