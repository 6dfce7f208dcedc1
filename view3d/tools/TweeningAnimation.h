#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "foundation/math/Matrix4.h"
#include "view3d/messages/TriangulationObjectMessageWrapper.h"

class KvEffectPhongTweening;
class KvTriangulationObject;

/// Morphs a triangulation object from shape to shape on the device. It keeps no time: its owner calls SetTime from 0 to
/// 1, then SetNextKeyFrame, and so on.
///
/// The triangulation holds two shapes: its own vertices and the attributes of TweeningTarget.h. A new key frame is
/// written into the one that is not shown, and the direction turns, so the picture does not jump.
///
/// With a handler and an object over a node it may work on any thread: it changes the triangulation under its lock and
/// posts all else. The object's material must then have its tweening effect already. Otherwise it works on the scene's
/// thread and gives the effect to the object's current material. Object and effect must outlive it.
///
/// All that change the triangulation throw CbException when there is none, or when one of these attributes has another
/// type.
class KvTweeningAnimation {
 public:
  static constexpr uint32_t c_easeInAndOut = 1;  ///< the one flag

  /// Towards the targets, one for each vertex. Towards the colours "colorInterpolated" too, where the triangulation has
  /// them and the work is done on the scene's thread.
  KvTweeningAnimation(KvTriangulationObject& object, std::span<const CbVector3f> targets, KvEffectPhongTweening* effect,
                      const KvSceneMessageHandler* handler = nullptr);
  /// Towards the image of the shape under the matrix.
  KvTweeningAnimation(KvTriangulationObject& object, const CbMatrix4Rf& matrix, KvEffectPhongTweening* effect,
                      const KvSceneMessageHandler* handler = nullptr);
  virtual ~KvTweeningAnimation() = default;

  void AddFlags(uint32_t flags) { flags_ |= flags; }
  void RemoveFlags(uint32_t flags) { flags_ &= ~flags; }

  void SetTime(float t);  ///< 0 shows the last key frame but one, 1 the last

  /// To be called at time 1, which becomes time 0. Fewer positions change the first vertices only. Once the number of
  /// vertices has changed, only the direction turns.
  virtual void SetNextKeyFrame(std::span<const CbVector3f> positions, bool computeNormals);
  void SetNextKeyFrame(const CbMatrix4Rf& matrix);  ///< the image of the last key frame

 private:
  KvTweeningAnimation(KvTriangulationObject& object, KvEffectPhongTweening* effect,
                      const KvSceneMessageHandler* handler);

  void showFirstKeyFrame();
  void turnAround();

  KvTriangulationObject* object_;
  KvEffectPhongTweening* effect_;
  std::optional<KvTriangulationObjectMessageWrapper> wrapper_;  // none on the scene's thread
  uint32_t vertexCount_ = 0;
  bool reversed_ = false;  // the own vertices are the target: the factor runs from 1 to 0
  uint32_t flags_ = 0;
};
