#include "view3d/objects/GlyphObject.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <cmath>
#include <map>
#include <ostream>
#include <utility>

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Device.h"
#include "foundation/shapes/ComputeBoundingSphere.h"
#include "foundation/shapes/Segment.h"
#include "view3d/render/ConstantBufferManager.h"
#include "view3d/scenegraph/SceneGraph.h"

using Geometry::EPrimitiveType;
using Graphics::ETransform;

const CbRTTI KvGlyphObject::RTTI{"KvGlyphObject", {&KvPrimitiveObject::RTTI}, CreateObject<KvGlyphObject>};

namespace {

const char* GetTypeName(EPrimitiveType type) {
  static const std::map<EPrimitiveType, const char*> c_names{
      {EPrimitiveType::Arrow, "Arrow"},
      {EPrimitiveType::Cone, "Cone"},
      {EPrimitiveType::Cube, "Cube"},
      {EPrimitiveType::Cylinder, "Cylinder"},
      {EPrimitiveType::Disc, "Disc"},
      {EPrimitiveType::Dodecahedron, "Dodecahedron"},
      {EPrimitiveType::Icosahedron, "Icosahedron"},
      {EPrimitiveType::Octahedron, "Octahedron"},
      {EPrimitiveType::Sphere, "Sphere"},
      {EPrimitiveType::Square, "Square"},
      {EPrimitiveType::WireBox, "WireBox"},
      {EPrimitiveType::CylinderSegment, "CylinderSegment"},
  };
  const auto found = c_names.find(type);
  return found == c_names.end() ? "[Undefined]" : found->second;
}

float ReadSize(CbStreamReadBinary& stream) {
  const auto size = stream.Read<float>();
  if (std::isnan(size)) throw CbExceptionStream("The data is damaged: the size of a glyph is not a number.");
  return size;
}

}  // namespace

KvGlyphObject::KvGlyphObject() { init(); }

KvGlyphObject::KvGlyphObject(EPrimitiveType type) : KvPrimitiveObject(type) { init(); }

KvGlyphObject::KvGlyphObject(EPrimitiveType type, const Geometry::KvPrimitiveConfiguration& configuration)
    : KvPrimitiveObject(type, configuration) {
  init();
}

void KvGlyphObject::init() {
  SetName("glyph object");
  GetConstantBufferUpdater() = std::make_shared<KvConstantBufferUpdater>();
}

// Glyphs

KvGlyph& KvGlyphObject::AddGlyphInstance(const KvGlyph& glyph) {
  KvGlyph& added = glyphs_.emplace_back() = glyph;
  added.owner_ = this;
  InvalidateBounds();
  return added;
}

void KvGlyphObject::RemoveAllGlyphInstances() { GetGlyphList().clear(); }

KvGlyphObject::GlyphList& KvGlyphObject::GetGlyphList() {
  InvalidateBounds();
  return glyphs_;
}

void KvGlyphObject::adoptGlyphs() {
  std::vector<uint32_t>& attributes = GetAttributes().GetAttributeList();
  for (KvGlyph& glyph : glyphs_) {
    glyph.owner_ = this;
    if (std::ranges::find(attributes, glyph.GetAttribute()) == attributes.end()) {
      attributes.push_back(glyph.GetAttribute());
    }
  }
}

void KvGlyphObject::Update() {
  adoptGlyphs();
  KvPrimitiveObject::Update();
}

CbMatrix4Rf KvGlyphObject::CreateArrowMatrix(const CbVector3f& start, const CbVector3f& end, float thickness,
                                             const Geometry::KvArrowConfiguration& arrow) {
  return CbMatrix4Rf::CreateScaling({thickness, thickness, (end - start).Length() / arrow.GetLength()}) *
         CbMatrix4Rf::CreateRotationFromTo({0, 0, 1}, (end - start).GetNormalized()) *
         CbMatrix4Rf::CreateTranslation(start);
}

// Auto size

void KvGlyphObject::SetAutoSize(float normal, float selected) {
  normalSize_.pixels = normal;
  selectedSize_.pixels = selected;
}

void KvGlyphObject::SetAutoSizeMinScale(float normal, float selected) {
  normalSize_.minScale = std::clamp(normal, FLT_EPSILON, FLT_MAX);
  selectedSize_.minScale = std::clamp(selected, FLT_EPSILON, FLT_MAX);
}

void KvGlyphObject::SetAutoSizeMaxScale(float normal, float selected) {
  normalSize_.maxScale = normal;
  selectedSize_.maxScale = selected;
}

void KvGlyphObject::applyAutoSize(const CbMatrix4Rf& world) {
  const KvCamera* const camera = GetSceneGraph()->GetActiveCamera();
  if (!camera) return;
  for (KvGlyph& glyph : glyphs_) {
    if (!glyph.IsVisible()) continue;
    const SAutoSize& size = glyph.IsSelected() ? selectedSize_ : normalSize_;
    const CbVector3f origin = world.TransformPoint(glyph.GetTransformation().GetTranslation());
    const float scale = camera->GetPixelSize(origin) * size.pixels;
    glyph.SetScaling(std::max(size.minScale, std::min(scale, size.maxScale)));  // the limits may cross
  }
}

// Drawing

int32_t KvGlyphObject::Init(Graphics::CDevice& device) {
  const std::vector<uint32_t> attributes = GetAttributes().GetAttributeList();
  const int32_t status = KvPrimitiveObject::Init(device);  // lists the attributes of the mesh
  GetAttributes().GetAttributeList() = attributes;
  adoptGlyphs();
  if (const auto shape = GetScopedAccessRead(ELockingMethod::TryOnce)) {
    shapeSphere_ = Geometry::ComputeBoundingSphere(shape->GetPositions());
  }
  return status;
}

// Sizes are settled here, before an effect asks for the bounds.
int32_t KvGlyphObject::BeginDraw(Graphics::CDevice& device) {
  const int32_t status = KvPrimitiveObject::BeginDraw(device);
  adoptGlyphs();
  if (isAutoSizeEnabled_) applyAutoSize(GetSceneGraph()->GetMatrix());
  return status;
}

int32_t KvGlyphObject::DrawGeometry(Graphics::CDevice& device) {
  drawGlyphs(device, std::nullopt);
  return 0;
}

int32_t KvGlyphObject::DrawGeometry(Graphics::CDevice& device, uint32_t attribute) {
  drawGlyphs(device, attribute);
  return 0;
}

void KvGlyphObject::drawGlyphs(Graphics::CDevice& device, std::optional<uint32_t> attribute) {
  const auto place = [&](const CbMatrix4Rf& matrix) {
    device.SetTransform(ETransform::World, matrix);
    if (const auto& updater = GetConstantBufferUpdater()) updater->Update();
  };
  const CbMatrix4Rf world = device.GetTransform(ETransform::World);
  for (const KvGlyph& glyph : glyphs_) {
    if (!glyph.IsVisible() || (attribute && glyph.GetAttribute() != *attribute)) continue;
    place(glyph.GetTransformationMatrix() * world);
    buffers_.DrawTriangleLists(device);
  }
  place(world);
}

bool KvGlyphObject::AreBackFacesHidden(const Graphics::CDevice& device) {
  const auto isMirrored = [](const KvGlyph& glyph) { return glyph.GetTransformationMatrix().GetDeterminant() < 0; };
  return KvPrimitiveObject::AreBackFacesHidden(device) && std::ranges::none_of(glyphs_, isMirrored);
}

// Bounds

void KvGlyphObject::ComputeBoundingBox() {
  KvPrimitiveObject::ComputeBoundingBox();
  KvBoundingBox3D bounds;
  for (const KvGlyph& glyph : glyphs_) bounds.Extend(getBoundingBox().Transform(glyph.GetTransformationMatrix()));
  setBoundingBox(bounds);
}

void KvGlyphObject::ComputeBoundingSphere() {
  KvPrimitiveObject::ComputeBoundingSphere();
  if (!getBoundingSphere().IsValid()) return;
  KvBoundingSphere bounds;
  for (const KvGlyph& glyph : glyphs_) bounds.Extend(getBoundingSphere().Transform(glyph.GetTransformationMatrix()));
  setBoundingSphere(bounds);
}

// Picking

bool KvGlyphObject::pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& list, const SPickOptions& options) {
  const QScopedValueRollback invisible(picksInvisible_, options.ignoreVisibility);
  const QScopedValueRollback unpickable(picksUnpickable_, options.ignorePickability);
  return KvPrimitiveObject::pick(ray, camera, list, options);
}

bool KvGlyphObject::pickGlyphs(const KvRay& ray, KvPickInfoList& list, bool realDistance) {
  const uint32_t countBefore = list.GetCount();
  for (KvGlyph& glyph : glyphs_) {
    if (!(glyph.IsVisible() || picksInvisible_) || !(glyph.IsPickable() || picksUnpickable_)) continue;
    const CbMatrix4Rf placement = glyph.GetTransformationMatrix();
    if (placement.IsFlat()) continue;
    KvRay glyphRay;
    try {
      glyphRay = ray.Transform(placement.GetInverse()).GetNormalized();
    } catch (const KvExceptionNotInvertible&) {  // not finite
      continue;
    }
    if (Intersect(shapeSphere_, KvLine{glyphRay.origin, glyphRay.direction}).count == 0) continue;

    KvMpPickMeshTriangles::SIntersectData data;
    pickMesh(glyphRay, data);
    for (const auto& hit : data.hits) {
      KvPickInfoGlyph& info = list.Append(std::make_unique<KvPickInfoGlyph>());
      fillPickInfo(info, hit, glyphRay, false);
      const CbVector3f point = placement.TransformPoint(glyphRay.GetCoordinates(hit.distance));
      info.SetDistance(realDistance ? getRealDistance(ray.origin, point) : (point - ray.origin).Length());
      info.SetAttribute(glyph.GetAttribute());
      info.SetGlyphPosition(&glyph);
    }
  }
  return list.GetCount() > countBefore;
}

bool KvGlyphObject::PurePick(const KvRay& ray, KvPickInfoGlyph& info) {
  KvPickInfoList list;
  info.SetHit(false);
  if (pickGlyphs(ray, list, false)) info = dynamic_cast<const KvPickInfoGlyph&>(list.Sort()[0]);
  return info.GetHit();
}

CbMatrix4Rf KvGlyphObject::getPlacement(const KvPickInfoTriangulation& info) {
  const auto* const hit = dynamic_cast<const KvPickInfoGlyph*>(&info);
  const KvGlyph* const glyph = hit ? hit->GetGlyph() : nullptr;
  return glyph ? glyph->GetTransformationMatrix() : CbMatrix4Rf();
}

CbVector3f KvGlyphObject::GetPickCoordinate(const KvPickInfoTriangulation& info) const {
  return getPlacement(info).TransformPoint(KvPrimitiveObject::GetPickCoordinate(info));
}

CbVector3f KvGlyphObject::GetPickNormal(const KvPickInfoTriangulation& info) const {
  const CbVector3f normal = KvPrimitiveObject::GetPickNormal(info);
  return getPlacement(info).GetNormalMatrix().TransformDirection(normal).GetNormalized();
}

// Records

void KvGlyphObject::Dump(std::ostream& stream, uint32_t depth) const {
  KvPrimitiveObject::Dump(stream, depth);
  stream << getIndent(depth) << "    Type:     " << GetTypeName(GetPrimitiveType()) << '\n'
         << getIndent(depth) << "    Count:    " << glyphs_.size() << '\n';
}

void KvGlyphObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(1);
  KvPrimitiveObject::Serialize(stream);
  stream.Write(GetName());
  stream.Write(static_cast<uint32_t>(glyphs_.size()));
  for (const KvGlyph& glyph : glyphs_) glyph.Serialize(stream);
  for (const auto member : {&SAutoSize::pixels, &SAutoSize::minScale, &SAutoSize::maxScale}) {
    stream.Write(normalSize_.*member);
    stream.Write(selectedSize_.*member);
  }
  stream.Write(picksInvisible_);
  stream.Write(picksUnpickable_);
  stream.Write(isAutoSizeEnabled_);
}

void KvGlyphObject::Serialize(CbStreamReadBinary& stream) {
  const uint32_t version = stream.ReadAndCompareVersion(1);
  RemoveAllGlyphInstances();
  KvPrimitiveObject::Serialize(stream);
  SetName(stream.Read<QString>());
  for (auto count = stream.Read<uint32_t>(); count > 0; --count) AddGlyphInstance(KvGlyph()).Serialize(stream);
  normalSize_ = selectedSize_ = {};
  picksInvisible_ = picksUnpickable_ = false;
  if (version == 0) {
    normalSize_.pixels = ReadSize(stream);
  } else {
    for (const auto member : {&SAutoSize::pixels, &SAutoSize::minScale, &SAutoSize::maxScale}) {
      normalSize_.*member = ReadSize(stream);
      selectedSize_.*member = ReadSize(stream);
    }
    picksInvisible_ = stream.Read<bool>();
    picksUnpickable_ = stream.Read<bool>();
  }
  isAutoSizeEnabled_ = stream.Read<bool>();
}
