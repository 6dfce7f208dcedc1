#include "view3d/objects/TweeningTarget.h"

#include "view3d/effects/EffectPhongTweening.h"
#include "view3d/objects/TriangulationObject.h"

void UseTweeningTarget(KvTriangulationObject& object) {
  object.UseVertexAttributeOperator(KvEffectPhongTweening::c_targetPosition,
                                    Geometry::Attributes::PositionInterpolated);
  object.UseVertexAttributeOperator(KvEffectPhongTweening::c_targetNormal, Geometry::Attributes::NormalInterpolated);
  object.Update();
}
