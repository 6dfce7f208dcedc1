#include "view3d/objects/TexturePlaneObject.h"

#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"

const CbRTTI KvTexturePlaneObject::RTTI{"KvTexturePlaneObject", {&KvTriangulationObject::RTTI}};

namespace {

std::shared_ptr<Geometry::CTriangulation> MakeRectangle(const KvRect& rectangle) {
  if (rectangle.IsEmpty()) throw CbExceptionPreconditionViolation("A texture plane needs an area.");
  const auto left = float(rectangle.left), right = float(rectangle.right);
  const auto top = float(rectangle.top), bottom = float(rectangle.bottom);
  return std::make_shared<Geometry::CTriangulation>(Geometry::CTriangulation(
      {{left, top, 0}, {left, bottom, 0}, {right, top, 0}, {right, bottom, 0}}, {{0, 3, 1}, {0, 2, 3}}));
}

}  // namespace

KvTexturePlaneObject::KvTexturePlaneObject(const KvRect& rectangle)
    : KvTriangulationObject(MakeRectangle(rectangle)),
      texture_(uint32_t(rectangle.GetWidth()), uint32_t(rectangle.GetHeight())) {
  constexpr float c_halfThickness = 0.1f;
  KvBoundingBox3D box;
  box.Extend(CbVector3f{float(rectangle.left), float(rectangle.top), -c_halfThickness});
  box.Extend(CbVector3f{float(rectangle.right), float(rectangle.bottom), c_halfThickness});
  texture_.SetDimension(box, KvTexture2DProjectedObject::ESide::MinZ);
  texture_.GetTexelArray().fill(KvColorRGBA::c_WHITE.value);
  effect_.SetTexture2D(&texture_);
  addOwnedPart(texture_);
  addOwnedPart(effect_);

  const auto white = std::make_shared<KvPropertyPhong>();
  for (const EObjectState state : {eOS_Normal, eOS_Selected}) GetMaterial(state).SetProperty(0, white);
  useOwnEffect();
}

void KvTexturePlaneObject::useOwnEffect() {
  for (const EObjectState state : {eOS_Normal, eOS_Selected}) GetMaterial(state).SetShader(0, &effect_);
}

void KvTexturePlaneObject::SetTexture(const KvField2D<float>& field) {
  QImage& texels = texture_.GetTexelArray();
  if (field.GetValues().size() < size_t(texels.width()) * size_t(texels.height())) {
    throw CbExceptionPreconditionViolation("The field has fewer values than the plane has texels.");
  }
  const float min = field.GetMinValue(), max = field.GetMaxValue();
  auto value = field.GetValues().begin();
  for (int y = 0; y < texels.height(); ++y) {
    for (int x = 0; x < texels.width(); ++x, ++value) {
      const float grey = min == max ? 1 : (*value - min) / (max - min);
      texels.setPixel(x, y,
                      *value == field.GetOutsideValue() ? 0 : KvColorRGBA::ConvertToUInt32(grey, grey, grey, 1).value);
    }
  }
  Update();  // of the parts too
}

void KvTexturePlaneObject::Serialize(CbStreamReadBinary& stream) {
  KvTriangulationObject::Serialize(stream);
  useOwnEffect();
}
