#include "view3d/objects/PrimitiveObject.h"

#include <utility>

#include "foundation/base/StreamBinary.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/render/RenderStates.h"

using Geometry::CTriangulation;
using Geometry::EPrimitiveType;

const CbRTTI KvPrimitiveObject::RTTI{
    "KvPrimitiveObject", {&KvTriangulationObject::RTTI}, CreateObject<KvPrimitiveObject>};

namespace {

// Edges that bend by more are sharp. The coarsest round shapes bend by 45°, the icosahedron by only 41.8°.
constexpr float c_sharpEdge = 50 * c_pi / 180, c_edgeOfIcosahedron = 40 * c_pi / 180;

CTriangulation MakeUsualForm(EPrimitiveType type) {
  const auto make = [&](int tessellation, const CbMatrix4Rf& adjustment) {
    CTriangulation shape = Geometry::MakePrimitive(type, {.tessellation = tessellation});
    Geometry::Transform(shape, adjustment);
    return shape;
  };
  switch (type) {
    case EPrimitiveType::Cone:
      return make(3, CbMatrix4Rf::CreateScaling({1, 1, 3}) * CbMatrix4Rf::CreateRotation({1, 0, 0}, c_pi) *
                         CbMatrix4Rf::CreateTranslation({0, 0, 3}));
    case EPrimitiveType::Cylinder:
    case EPrimitiveType::CylinderSegment:
      return make(1, CbMatrix4Rf::CreateTranslation({0, 0, -0.5f}));
    case EPrimitiveType::Square:
      return make(0, CbMatrix4Rf::CreateScaling({0.5f, 0.5f, 0.5f}) * CbMatrix4Rf::CreateRotation({0, 0, 1}, c_pi / 4));
    case EPrimitiveType::TorusElliptical:
      return {};
    default:
      return Geometry::MakePrimitive(type);
  }
}

}  // namespace

KvPrimitiveObject::KvPrimitiveObject() { SetName("primitive object"); }

KvPrimitiveObject::KvPrimitiveObject(EPrimitiveType type) : KvPrimitiveObject() { SetPrimitiveType(type); }

KvPrimitiveObject::KvPrimitiveObject(EPrimitiveType type, const Geometry::KvPrimitiveConfiguration& configuration)
    : KvPrimitiveObject() {
  SetPrimitiveType(type, configuration);
}

bool KvPrimitiveObject::SetPrimitiveType(EPrimitiveType type) {
  if (type == EPrimitiveType::WireBox || type_ == EPrimitiveType::WireBox) {
    const bool isWire = type == EPrimitiveType::WireBox;
    Graphics::CRasterizerStateDesc& rasterizer = GetRenderStates().GetRasterizerState();
    rasterizer.SetFillMode(isWire ? Graphics::EFillMode::Wireframe : Graphics::EFillMode::Solid);
    rasterizer.SetCullMode(isWire ? Graphics::ECullMode::None : Graphics::ECullMode::Back);
  }
  type_ = type;
  return setShape(type, MakeUsualForm(type));
}

bool KvPrimitiveObject::SetPrimitiveType(EPrimitiveType type, const Geometry::KvPrimitiveConfiguration& configuration) {
  return setShape(type, Geometry::MakePrimitive(type, configuration));
}

bool KvPrimitiveObject::setShape(EPrimitiveType type, CTriangulation shape) {
  if (shape.IsEmpty()) return false;
  // The wire box stays smooth: an edge would take the light of one of its faces, and be black whenever that one is.
  if (!shape.Find(Geometry::Attributes::NormalSet) && type != EPrimitiveType::WireBox) {
    Geometry::IdentifyNormalSets(shape, type == EPrimitiveType::Icosahedron ? c_edgeOfIcosahedron : c_sharpEdge);
  }
  {
    const auto triangulation = GetScopedAccessWrite();
    if (!triangulation) throw CbException("The object has no triangulation.");
    *triangulation = std::move(shape);
  }
  type_ = type;
  Update();
  return true;
}

void KvPrimitiveObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvTriangulationObject::Serialize(stream);
  stream.Write(static_cast<uint32_t>(type_));
}

void KvPrimitiveObject::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvTriangulationObject::Serialize(stream);
  type_ = static_cast<EPrimitiveType>(stream.Read<uint32_t>());
}
