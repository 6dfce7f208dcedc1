#include "view3d/markers/ChartObject.h"

#include <cmath>
#include <numeric>

#include "foundation/base/Exception.h"
#include "foundation/base/Text.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/Primitive.h"
#include "view3d/markers/MarkerProperties.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Material.h"
#include "view3d/scenegraph/SceneGraph.h"

using Geometry::CTriangulation;

void KvChartOperatorPie::Create(const std::vector<float>& values,
                                std::vector<std::unique_ptr<CTriangulation>>& shapes) const {
  const float sum = std::accumulate(values.begin(), values.end(), 0.0f);
  float end = 0;
  for (size_t i = 0; i < values.size(); ++i) {
    const float angle = values[i] * 2 * c_pi / sum;
    end += angle;
    CTriangulation& slice = *shapes.emplace_back(std::make_unique<CTriangulation>());
    if (!IsFinite(end) || !(angle + 1 > 1)) continue;
    slice = Geometry::MakePrimitive(Geometry::EPrimitiveType::CylinderSegment, {.cylinderSegmentAngle = angle});
    Geometry::IdentifyNormalSets(slice);
    const float middle = end - angle / 2, distance = explodeFirstOnly_ && i > 0 ? 0 : explode_;
    Geometry::Transform(
        slice, CbMatrix4Rf::CreateRotation({0, 0, 1}, end) *
                   CbMatrix4Rf::CreateTranslation(CbVector3f{std::cos(middle), std::sin(middle), 0} * distance));
  }
}

void KvChartObject::setDefaultShader(KvSceneObject& object, KvColorRGBA color) const {
  for (const EObjectState state : {eOS_Normal, eOS_Selected})
    object.GetMaterial(state).SetShader(0, GetSceneGraph()->GetDefaultShader());
  object.GetMaterial(eOS_Normal).SetProperty(0, MakeMatteProperty(color));
}

int32_t KvChartObject::Init(Graphics::CDevice& device) {
  if (!operator_) throw CbException("The chart has no operator.");
  RemoveAllItems();
  std::vector<float> numbers;
  for (const SValue& value : values_) numbers.push_back(value.value);
  std::vector<std::unique_ptr<CTriangulation>> shapes;
  operator_->Create(numbers, shapes);
  if (shapes.size() != values_.size()) throw CbException("The chart's operator did not make one shape for each value.");

  for (size_t i = 0; i < shapes.size(); ++i) {
    auto member = std::make_unique<KvTriangulationObject>(std::shared_ptr<CTriangulation>(std::move(shapes[i])));
    member->SetName(Text("%s (%f)", values_[i].label, values_[i].value));
    setDefaultShader(*member, values_[i].color);
    AppendItem(std::move(member));
  }
  return KvGroupObject::Init(device);
}
