#include "builder/views/Platform3DObjects.h"

#include "builder/schemas/ColorSettingsSchema.h"
#include "builder/state/Platform.h"
#include "builder/state/PlatformTriangulator.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/analysis/EffectPhongPenetration.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/StandardScene.h"

using Geometry::CTriangulation;
using enum EObjectKind;

namespace {

// The highlights of a model are states of its object, each of which has a material.
constexpr auto c_normal = KvSceneObject::eOS_Normal, c_selected = KvSceneObject::eOS_Selected,
               c_sameExternalId = KvSceneObject::eOS_MarkedSelected, c_colliding = KvSceneObject::eOS_Marked;

constexpr KvColorRGBA c_outsideColor{0xFFFF1199}, c_collidingColor{0xFFFF1199}, c_selectedColor{0xFF33BB77},
    c_sameExternalIdColor{0xFFBDB99F}, c_auxiliaryColor{0x80C03090};
constexpr float c_wallOpacity = 0.1f;  // of what surrounds the platform and would hide it
constexpr float c_edgeOpacity = 0.3f, c_edgeWidth = 0.6f;

/// Feet of supports and columns end in the baseplate's underside. This shift in depth lets the plate win there.
constexpr float c_plateShift = -2e-6f;

struct SNames {
  const char* group;
  const char* objectPrefix;
};
/// In the order of the kinds.
constexpr SNames c_names[] = {
    {"build_volumes", "build_volume"},
    {"layer_volumes", "layer_volume"},
    {"baseplates", "baseplate"},
    {"labels", "label"},
    {"reference_blocks", "reference_block"},
    {"column_shafts", "column_shafts"},
    {"column_arches", "column_arches"},
    {"models", "model"},
    {"supports", "supports"},
    {"auxiliary_platforms", "auxiliary_platform"},
    {"auxiliary_layer_labels", "auxiliary_layer_label"},
    {"auxiliary_layer_reference_blocks", "auxiliary_layer_reference_block"},
    {"auxiliary_layer_column_shafts", "auxiliary_layer_column_shafts"},
    {"auxiliary_models", "auxiliary_model"},
};

QString MakeName(const QUuid& id, EObjectKind kind) {
  return QLatin1String(c_names[static_cast<size_t>(kind)].objectPrefix) + '_' + id.toString(QUuid::WithoutBraces);
}

/// Collision geometry would flicker in the surfaces that it stands for. Vertices on the ground stay.
void Shrink(CTriangulation& mesh) {
  constexpr float c_inset = 0.2f;
  Geometry::ComputeNormals(mesh);
  const std::vector<CbVector3f> normals = *mesh.Find(Geometry::Attributes::Normal);
  for (uint32_t i = 0; i < mesh.GetVertexCount(); ++i) {
    const CbVector3f position = mesh.GetPositions()[i];
    if (position.z > 0) mesh.SetPosition(i, position - c_inset * normals[i]);
  }
}

/// Strokes of letters are about a pixel wide. With bright tops and dark walls they would break into dots, and from
/// above the highlight would wash them out: they get their colour as it is set, whatever the light's direction.
void MakeLegible(KvPropertyPhong& letters, KvColorRGBA color) {
  letters.SetColorAmbient(color);
  letters.SetColorDiffuse(KvColorRGBA::c_BLACK);
  letters.SetColorSpecular(KvColorRGBA::c_BLACK);
}

}  // namespace

void CPlatform3DObjects::Create() {
  root_ = &graph_.AppendItem(std::make_unique<KvGroupObject>());
  root_->SetName("objects");
  for (const SNames& names : c_names) root_->AppendItem(std::make_unique<KvGroupObject>()).SetName(names.group);
}

void CPlatform3DObjects::Clear() {
  if (!root_) return;
  for (KvSceneObject* group : root_->GetObjectList()) static_cast<KvGroupObject*>(group)->RemoveAllItems();
  if (penetrationEffect_) graph_.RemoveItem(*penetrationEffect_);
  shownRevisions_.clear();
  shownLayer_ = {};
  shownModels_.clear();
  highlights = {};
}

// Single objects

KvGroupObject& CPlatform3DObjects::GetGroup(EObjectKind kind) const {
  return static_cast<KvGroupObject&>(*root_->GetObject(static_cast<uint32_t>(kind)));
}

KvSceneObject* CPlatform3DObjects::FindObject(const QUuid& id, EObjectKind kind) const {
  if (!root_) return nullptr;
  const QString name = MakeName(id, kind);
  for (KvSceneObject* object : GetGroup(kind).GetObjectList()) {
    if (object->GetName() == name) return object;
  }
  return nullptr;
}

void CPlatform3DObjects::setTriangulationObject(const QUuid& id, EObjectKind kind,
                                                const std::shared_ptr<const CTriangulation>& mesh) {
  if (!mesh || mesh->IsEmpty()) return removeObject(id, kind);
  auto* object = dynamic_cast<KvTriangulationObject*>(FindObject(id, kind));
  uint64_t& shownRevision = shownRevisions_[{kind, id}];
  if (object && shownRevision == mesh->GetRevision()) return;
  shownRevision = mesh->GetRevision();

  auto shown = std::const_pointer_cast<CTriangulation>(mesh);  // the object only reads it
  if (kind >= AuxiliaryPlatform) {
    shown = std::make_shared<CTriangulation>(*mesh);
    Shrink(*shown);
  }
  if (object) {
    object->SetData(shown);
    object->Update();
    return;
  }
  object = &GetGroup(kind).AppendItem(std::make_unique<KvTriangulationObject>(shown));
  object->SetName(MakeName(id, kind));
  if (kind == Baseplate || kind == Label) object->SetShift(c_plateShift);
  bindMaterials(*object, kind);
}

void CPlatform3DObjects::setObjectPlacement(const QUuid& id, EObjectKind kind, const KvTransformation& transformation) {
  if (KvSceneObject* object = FindObject(id, kind)) object->SetTransformation(transformation);
}

void CPlatform3DObjects::removeObject(const QUuid& id, EObjectKind kind) {
  shownRevisions_.erase({kind, id});
  if (KvSceneObject* object = FindObject(id, kind)) GetGroup(kind).RemoveItem(*object);
}

// The printer's build volume

void CPlatform3DObjects::BuildBuildVolume(const CPlatform& platform) {
  CTriangulation volume;
  CPlatformTriangulator(platform).TriangulateBuildVolume(volume);
  setTriangulationObject(platform.UUID, BuildVolume, std::make_shared<const CTriangulation>(std::move(volume)));
  PlaceBuildVolume(platform);

  // Without a volume nothing can lie outside of it.
  auto* object = static_cast<KvTriangulationObject*>(FindObject(platform.UUID, BuildVolume));
  if (!object && penetrationEffect_) graph_.RemoveItem(*penetrationEffect_);
  if (!object || penetrationEffect_) return;
  object->SetVisible(false);
  penetrationEffect_ = &graph_.AppendViewItem(std::make_unique<KvEffectPhongPenetration>());
  penetrationEffect_->SetPenetrationColor(c_outsideColor);
  penetrationEffect_->SetPenetrationMode(KvEffectPhongPenetration::EPenetrationMode::Outside);
  penetrationEffect_->AddPenetratingObject(*object);
  for (KvSceneObject* model : GetGroup(Model).GetObjectList()) {
    model->GetMaterial(c_normal).SetShader(0, penetrationEffect_.Get());
  }
}

void CPlatform3DObjects::PlaceBuildVolume(const CPlatform& platform) {
  const float heightBelow = CPlatformTriangulator(platform).GetHeightBelowLayer(platform.WorkingLayerUUID);
  setObjectPlacement(platform.UUID, BuildVolume,
                     KvTransformation(CbMatrix4Rf::CreateTranslation({0, 0, -heightBelow})));
}

// The layer

void CPlatform3DObjects::BuildLayerObjects(const CLayer& layer, const CLayer* next) {
  if (layer.UUID != shownLayer_) RemoveLayerObjects();
  shownLayer_ = layer.UUID;
  setTriangulationObject(shownLayer_, Baseplate, layer.BaseplateTriangulation.Share());
  setTriangulationObject(shownLayer_, Label, layer.LabelTriangulation.Share());
  setTriangulationObject(shownLayer_, ReferenceBlock, layer.ReferenceBlockTriangulation.Share());
  setTriangulationObject(shownLayer_, ColumnShafts, next ? next->ColumnShaftsTriangulation.Share() : nullptr);
  setTriangulationObject(shownLayer_, ColumnArches, next ? next->ColumnArchesTriangulation.Share() : nullptr);
  buildAuxiliaryLayerObjects(layer);
}

void CPlatform3DObjects::RemoveLayerObjects() {
  for (const EObjectKind kind : {LayerVolume, Baseplate, Label, ReferenceBlock, ColumnShafts, ColumnArches,
                                 AuxiliaryLayerLabel, AuxiliaryLayerReferenceBlock, AuxiliaryLayerColumnShafts}) {
    removeObject(shownLayer_, kind);
  }
  shownLayer_ = {};
}

void CPlatform3DObjects::ApplyLayerVisibility(const SLayerVisibility& visibility) {
  const auto show = [this](std::initializer_list<EObjectKind> kinds, bool visible) {
    for (const EObjectKind kind : kinds) {
      if (KvSceneObject* object = FindObject(shownLayer_, kind)) object->SetVisible(visible);
    }
  };
  show({Baseplate, Label, ReferenceBlock}, visibility.baseplates);
  show({ColumnShafts, ColumnArches}, visibility.columns);
}

void CPlatform3DObjects::BuildLayerVolume(const CPlatform& platform, const QUuid& layer) {
  CTriangulation volume;
  CPlatformTriangulator(platform).TriangulateLayerVolume(layer, volume);
  removeObject(layer, LayerVolume);  // it may have another contour now
  const bool isElliptic = platform.Printer.GetBuildVolume().contour == Geometry::EContour::Ellipse;
  setMaterialColor(LayerVolume, KvColorRGBA::c_BLACK).SetOpacity(isElliptic ? c_wallOpacity : c_edgeOpacity);
  if (isElliptic) {
    setTriangulationObject(layer, LayerVolume, std::make_shared<const CTriangulation>(std::move(volume)));
  } else {
    setBoxEdges(layer, LayerVolume, ComputeBoundingBox(volume));
  }
}

/// Only the edges: a wire frame would show the diagonals of the faces, too.
void CPlatform3DObjects::setBoxEdges(const QUuid& id, EObjectKind kind, const KvBoundingBox3D& box) {
  if (!box.IsValid()) return;
  static constexpr int c_edges[12][2] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6},
                                         {6, 7}, {7, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
  auto edges = std::make_shared<KvPolyline3D>();
  for (const auto& edge : c_edges) {
    for (const int corner : edge) edges->AppendVertexTail(box.GetCorner(corner));
  }
  auto& object = GetGroup(kind).AppendItem(std::make_unique<KvPolylineObject>(std::move(edges)));
  object.SetName(MakeName(id, kind));
  object.SetStyle(KvLineObject::eS_Dashed);  // leaves out every other segment: those from one edge to the next
  object.SetLineWidth(c_edgeWidth);
  bindMaterials(object, kind);
}

// Models

void CPlatform3DObjects::BuildModelObjects(const CModel& model) {
  const QUuid& id = model.UUID;
  setTriangulationObject(id, Model, model.Triangulation.Share());
  setTriangulationObject(id, Supports, model.SupportsTriangulation.Share());
  setAuxiliaryObject(id, AuxiliaryModel, model.GetCollisionGeometryCache());
  shownModels_.insert(id);
  UpdateModelObjects(model);
}

void CPlatform3DObjects::UpdateModelObjects(const CModel& model) {
  const QUuid& id = model.UUID;
  if (KvSceneObject* object = FindObject(id, Model)) {
    if (id != heldModel) object->SetTransformation(model.Transformation);
    object->SetCurrentState(highlights.selected.contains(id)         ? c_selected
                            : highlights.sameExternalId.contains(id) ? c_sameExternalId
                            : highlights.colliding.contains(id)      ? c_colliding
                                                                     : c_normal);
  }
  setObjectPlacement(id, Supports, model.Transformation);
  if (showsAuxiliaryObjects_) {
    // Collision geometry was made from the model as it was oriented.
    const CbMatrix4Rf sinceOriented =
        model.InitialTransformation->GetMatrix().GetInverse() * model.Transformation->GetMatrix();
    setObjectPlacement(id, AuxiliaryModel, KvTransformation(sinceOriented));
  }
}

void CPlatform3DObjects::RemoveModelObjects(const QUuid& model) {
  for (const EObjectKind kind : {Model, Supports, AuxiliaryModel}) removeObject(model, kind);
  shownModels_.erase(model);
}

// Collision geometry

void CPlatform3DObjects::setAuxiliaryObject(const QUuid& id, EObjectKind kind,
                                            const std::shared_ptr<const CTriangulation>& mesh) {
  setTriangulationObject(id, kind, showsAuxiliaryObjects_ ? mesh : nullptr);
}

void CPlatform3DObjects::buildAuxiliaryLayerObjects(const CLayer& layer) {
  const auto& [label, referenceBlock, columnShafts] = layer.GetCollisionGeometryCache();
  setAuxiliaryObject(layer.UUID, AuxiliaryLayerLabel, label);
  setAuxiliaryObject(layer.UUID, AuxiliaryLayerReferenceBlock, referenceBlock);
  setAuxiliaryObject(layer.UUID, AuxiliaryLayerColumnShafts, columnShafts);
}

void CPlatform3DObjects::BuildAuxiliaryObjects(const CPlatform& platform, bool show) {
  if (!std::exchange(showsAuxiliaryObjects_, show) && !show) return;
  setAuxiliaryObject(platform.UUID, AuxiliaryPlatform, platform.GetCollisionGeometryCache());
  if (const CLayer* layer = platform.FindLayer(shownLayer_)) buildAuxiliaryLayerObjects(*layer);
  for (const QUuid& id : shownModels_) {
    const CModel* model = platform.FindModel(id);
    if (!model) continue;
    setAuxiliaryObject(id, AuxiliaryModel, model->GetCollisionGeometryCache());
    UpdateModelObjects(*model);
  }
}

// Colours

void CPlatform3DObjects::bindMaterials(KvSceneObject& object, EObjectKind kind) {
  object.SetPickable(kind == Model);
  for (const auto& [key, property] : materials_) {
    if (key.first == kind) object.GetMaterial(key.second).SetProperty(0, property);
  }
  KvMaterial& material = object.GetMaterial(c_normal);
  if (kind == Label) material.SetProperty(1, materials_.at({Baseplate, c_normal}));
  if (kind == Model) material.SetShader(0, penetrationEffect_.Get());
}

KvPropertyPhong& CPlatform3DObjects::setMaterialColor(EObjectKind kind, KvColorRGBA color,
                                                      KvSceneObject::EObjectState state) {
  std::shared_ptr<KvPropertyPhong>& property = materials_[{kind, state}];
  if (!property) property = std::make_shared<KvPropertyPhong>();
  SetPhongColor(*property, color);
  return *property;
}

void CPlatform3DObjects::ApplyMaterials(const vns::KvPropletData& colorSettings) {
  namespace Keys = VNB::ColorSettings::Platform;
  for (const auto& [kind, key] : {std::pair{Baseplate, Keys::Baseplate},
                                  {Label, Keys::Label},
                                  {ReferenceBlock, Keys::ReferenceBlock},
                                  {ColumnShafts, Keys::Column},
                                  {ColumnArches, Keys::Column},
                                  {Model, Keys::Model},
                                  {Supports, Keys::Support}}) {
    setMaterialColor(kind, {colorSettings.Get(key)});
  }
  MakeLegible(*materials_.at({Label, c_normal}), {colorSettings.Get(Keys::Label)});
  setMaterialColor(Model, c_selectedColor, c_selected);
  setMaterialColor(Model, c_sameExternalIdColor, c_sameExternalId);
  setMaterialColor(Model, c_collidingColor, c_colliding);
  setMaterialColor(AuxiliaryPlatform, c_auxiliaryColor).SetOpacity(c_wallOpacity);
  for (const EObjectKind kind :
       {AuxiliaryLayerLabel, AuxiliaryLayerReferenceBlock, AuxiliaryLayerColumnShafts, AuxiliaryModel}) {
    setMaterialColor(kind, c_auxiliaryColor);
  }
}
