#include "view3d/analysis/RegionSelectionObject.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <utility>

#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/analysis/TriangleRegionVisOpWeighted.h"
#include "view3d/markers/MarkerProperties.h"
#include "view3d/objects/GlyphObject.h"
#include "view3d/objects/TriangulationObjectRegion.h"
#include "view3d/render/Material.h"

const CbRTTI KvRegionSelectionObject::RTTI{
    "KvRegionSelectionObject", {&KvGroupObject::RTTI}, CreateObject<KvRegionSelectionObject>};

namespace {

constexpr KvColorRGBA c_baseColor{0xFFFF7FFF};  // from which the colour fades in
constexpr float c_glyphsPerEdge = 7;            // the smallest glyph is this part of the mean edge
constexpr float c_depthShift = -0.000001f;      // in front of the same triangles of the object

std::pair<uint32_t, uint32_t> GetCounts(const Geometry::CTriangulation& triangulation) {
  return {triangulation.GetVertexCount(), triangulation.GetTriangleCount()};
}

}  // namespace

KvRegionSelectionObject::KvRegionSelectionObject() { SetName("Selection group object"); }

KvRegionSelectionObject::KvRegionSelectionObject(KvTriangulationObject& object) : KvRegionSelectionObject() {
  setTriangulationObject(object);
  assertSceneObjsCreated();
}

KvRegionSelectionObject::KvRegionSelectionObject(KvTriangulationObject& object, const Geometry::CVertexRegion& vertices,
                                                 const Geometry::CTriangleRegion& triangles)
    : KvRegionSelectionObject(object) {
  SetRegions(vertices, triangles);
}

KvRegionSelectionObject::~KvRegionSelectionObject() {
  if (!object_) return;
  try {
    const auto triangulation = object_->GetScopedAccessWrite(KvDataAccess::ELockingMethod::TryOnce);
    if (!triangulation) return;
    if (visualization_) visualization_->ReleaseTriangulationObject();
    std::ranges::fill(triangulation->GetOrCreate(Geometry::Attributes::TriangleType), 0);
    object_->Update();
  } catch (const CbException&) {  // an attribute of that name has another type, so nothing was written into it
  }
}

// Members

void KvRegionSelectionObject::setTriangulationObject(KvTriangulationObject& object) {
  const auto triangulation = RequireAccess(object.GetScopedAccessRead());
  if (object_) Unobserve(*object_);
  object_ = &object;
  vertices_ = std::make_shared<Geometry::CVertexRegion>(*triangulation);
  triangles_ = std::make_shared<Geometry::CTriangleRegion>(*triangulation);
  edgeLength_ = Geometry::ComputeMeanEdgeLength(*triangulation);
  counts_ = GetCounts(*triangulation);
  SetTransformation(object.GetTransformation());
  for (const EMessage message :
       {EMessage::Destroyed, EMessage::Changed, EMessage::Selection, EMessage::Moved, EMessage::Visibility}) {
    Observe(object, message);
  }
}

void KvRegionSelectionObject::assertSceneObjsCreated() {
  if (!object_) return;
  const auto adopt = [&](KvSceneObject& member) {
    member.SetPickability(EPickability::None);
    Observe(member, EMessage::Destroyed);
  };
  adopt(findOrMakeMember(glyphs_, "Vertex glyph object", [&] {
    auto glyphs = std::make_unique<KvGlyphObject>(Geometry::EPrimitiveType::Sphere);
    glyphs->EnableAutoSize(true);
    glyphs->SetAutoSizeMinScale(edgeLength_ / c_glyphsPerEdge);
    glyphs->GetMaterial(eOS_Normal).SetProperty(0, MakeDiffuseProperty(color_));
    glyphs->GetMaterial(eOS_Selected).SetProperty(0, MakeDiffuseProperty(c_baseColor));
    return glyphs;
  }));
  if (!isDirect_) {
    adopt(findOrMakeMember(regionObject_, "Triangle region object", [&] {
      // Over the same node, if there is one, so that it takes the same lock.
      auto region = object_->GetDataNode() ? std::make_unique<KvTriangulationObjectRegion>(object_->GetDataNode())
                                           : std::make_unique<KvTriangulationObjectRegion>(object_->GetData());
      region->SetOperator(createRegionOp());
      region->SetShift(c_depthShift);
      return region;
    }));
  }
  setChildrenShowModeVisibility();
}

void KvRegionSelectionObject::removeSceneObjects() {
  if (glyphs_) RemoveItem(*glyphs_);
  if (regionObject_) RemoveItem(*regionObject_);
}

std::shared_ptr<KvTriObjRegionOpBase> KvRegionSelectionObject::createRegionOp() const {
  if (method_ == eVM_VertexColor) {
    const auto colored = std::make_shared<KvTriObjRegionOpVertexColor>();
    colored->m_referenceColor = c_baseColor;
    return colored;
  }
  const auto inside = std::make_shared<KvTriObjRegionOpRegion>();
  inside->SetRegion(*triangles_);
  return inside;
}

// What is shown

void KvRegionSelectionObject::SetRegions(const Geometry::CVertexRegion& vertices,
                                         const Geometry::CTriangleRegion& triangles) {
  const auto triangulation = RequireAccess(object_ ? object_->GetScopedAccessRead() : nullptr);
  vertices.CheckFits(*triangulation);
  triangles.CheckFits(*triangulation);
  // Operators borrow the old triangles until they are replaced.
  const auto old = std::exchange(triangles_, std::make_shared<Geometry::CTriangleRegion>(triangles));
  vertices_ = std::make_shared<Geometry::CVertexRegion>(vertices);
  updateRegions();
}

void KvRegionSelectionObject::updateRegions() {
  const auto triangulation = RequireAccess(object_ ? object_->GetScopedAccessRead() : nullptr);
  counts_ = GetCounts(*triangulation);
  if (regionObject_) {
    if (!object_->GetDataNode()) regionObject_->SetData(object_->GetData());
    regionObject_->SetOperator(createRegionOp());
    regionObject_->Update();
  }
  if (glyphs_) {
    vertices_->CheckFits(*triangulation);
    glyphs_->RemoveAllGlyphInstances();
    for (const uint32_t vertex : vertices_->GetElements()) {
      glyphs_->AddGlyphInstance(CbMatrix4Rf::CreateTranslation(triangulation->GetPositions()[vertex]));
    }
  }
  updateTriangleRegionVisualization(true);
  NotifyObservers(EMessage::Regrouped, this);
}

void KvRegionSelectionObject::dropStaleRegions() {
  const auto triangulation = object_ ? object_->GetScopedAccessRead(KvDataAccess::ELockingMethod::TryOnce) : nullptr;
  if (!triangulation) return;
  const bool isReplaced = regionObject_ && !object_->GetDataNode() && regionObject_->GetData() != object_->GetData();
  if (isReplaced || counts_ != GetCounts(*triangulation)) {
    SetRegions(Geometry::CVertexRegion(*triangulation), Geometry::CTriangleRegion(*triangulation));
  }
}

void KvRegionSelectionObject::updateTriangleRegionVisualization(bool force) {
  dropStaleRegions();
  if (!object_ || !object_->GetSceneGraph() || !GetSceneGraph() || !IsVisible() || !showsTriangles()) return;
  if (wasVisualized_ && !force) return;
  if (visualization_) std::exchange(visualization_, nullptr)->ReleaseTriangulationObject();

  if (regionObject_) regionObject_->GetCurrentMaterial().SetProperty(0, MakeDiffuseProperty(c_baseColor));
  if (method_ == eVM_VertexColor) {
    visualization_ = std::make_unique<KvTriangleRegionVisOpBorderFade>();
  } else {
    visualization_ = std::make_unique<KvTriangleRegionVisOpTriangleType>();
  }
  visualization_->Initialize(regionObject_ ? regionObject_.Get() : object_);
  const uint32_t id = visualization_->RegisterRegion(*triangles_);
  visualization_->DefineRegionColor(id, color_);
  visualization_->VisualizeRegion(id, false, true);
  wasVisualized_ = true;
}

void KvRegionSelectionObject::HideTriangleVisualization() {
  if (!visualization_) return;
  visualization_->ReleaseTriangulationObject();
  visualization_ = nullptr;
  if (object_) object_->Update();
}

void KvRegionSelectionObject::SetColor(KvColorRGBA color) {
  color_ = color;
  if (glyphs_) glyphs_->GetMaterial(eOS_Normal).SetProperty(0, MakeDiffuseProperty(color));
  updateTriangleRegionVisualization(true);
}

void KvRegionSelectionObject::SetShowMode(EShowMode mode) {
  showMode_ = mode;
  setChildrenShowModeVisibility();
}

void KvRegionSelectionObject::SetTriangleRegionVisMethod(EVisualizationMethod method) {
  if (std::exchange(method_, method) == method) return;
  if (regionObject_) regionObject_->SetOperator(createRegionOp());
  updateTriangleRegionVisualization(true);
}

void KvRegionSelectionObject::SetDirectTriangleVis(bool isDirect) {
  if (std::exchange(isDirect_, isDirect) == isDirect) return;
  HideTriangleVisualization();
  if (isDirect) {
    updateTriangleRegionVisualization(true);
  } else {
    assertSceneObjsCreated();
  }
}

void KvRegionSelectionObject::Update() {
  updateTriangleRegionVisualization(true);
  KvGroupObject::Update();
}

int32_t KvRegionSelectionObject::Init(Graphics::CDevice& device) {
  dropStaleRegions();
  return KvGroupObject::Init(device);
}

// Visibility

void KvRegionSelectionObject::setChildrenVisible(bool vertices, bool triangles) {
  const QScopedValueRollback guard(isChangingChildren_, true);
  if (glyphs_) glyphs_->SetVisible(vertices);
  if (regionObject_) regionObject_->SetVisible(triangles);
}

void KvRegionSelectionObject::setChildrenShowModeVisibility() {
  setChildrenVisible(showsVertices(), showsTriangles());
  if (showsTriangles()) {
    updateTriangleRegionVisualization(true);
  } else {
    HideTriangleVisualization();
  }
}

void KvRegionSelectionObject::SetVisible(bool visible) {
  if (visible == IsVisible()) return;
  KvGroupObject::SetVisible(visible);
  if (visible) {
    setChildrenShowModeVisibility();
  } else {
    HideTriangleVisualization();
    setChildrenVisible(false, false);
  }
  NotifyObservers(EMessage::Visibility);
}

// Messages

void KvRegionSelectionObject::Update(KvObservable& sender, EMessage message, void* data) {
  if (&sender != object_) KvGroupObject::Update(sender, message, data);
  auto* const source = dynamic_cast<KvSceneObject*>(&sender);
  if (!source || (&sender != object_ && source->GetFather() != this)) return;

  if (message == EMessage::Destroyed) {
    onDestroyed(*source);
  } else if (message == EMessage::Visibility && !isChangingChildren_) {
    SetVisible(source->IsVisible());
  } else if (message == EMessage::Changed && &sender == object_) {
    dropStaleRegions();
  } else if (message == EMessage::Selection) {
    updateTriangleRegionVisualization(false);
  } else if (message == EMessage::Moved && &sender == object_) {
    SetTransformation(object_->GetTransformation());
  }
}

void KvRegionSelectionObject::onDestroyed(KvSceneObject& destroyed) {
  visualization_ = nullptr;
  if (destroyed.GetFather() == this) {
    static_cast<void>(RemoveItem(destroyed).release());  // else the group would delete it a second time
  } else {
    object_ = nullptr;
  }
  if (GetFather()) GetFather()->RemoveItem(*this);  // deletes it: nothing may follow
}
