// What the scene shows of a platform, and in which colours.

#include "builder/schemas/ColorSettingsSchema.h"
#include "builder/schemas/GUISettingsSchema.h"
#include "builder/state/Platform.h"
#include "builder/state/PlatformTriangulator.h"
#include "builder/views/Platform3DScene.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/analysis/EffectPhongPenetration.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/StandardScene.h"

using Geometry::CTriangulation;

namespace {

using EState = KvSceneObject::EObjectState;

constexpr KvColorRGBA c_outside{0xFFFF1199}, c_colliding{0xFFFF1199}, c_selected{0xFF33BB77},
    c_sameExternalId{0xFFBDB99F}, c_auxiliary{0x80C03090};

constexpr const char* c_namePrefixes[] = {
    "build_volume",
    "layer_volume",
    "baseplate",
    "label",
    "reference_block",
    "column_shafts",
    "column_arches",
    "model",
    "supports",
    "auxiliary_platform",
    "auxiliary_layer_label",
    "auxiliary_layer_reference_block",
    "auxiliary_layer_column_shafts",
    "auxiliary_model",
};

QString MakeName(const QUuid& id, int kind) {
  return QLatin1String(c_namePrefixes[kind]) + '_' + id.toString(QUuid::WithoutBraces);
}

/// A little smaller than the surfaces it stands for, which would flicker otherwise. The ground stays.
void Shrink(CTriangulation& mesh) {
  Geometry::ComputeNormals(mesh);
  const std::vector<CbVector3f> normals = *mesh.Find(Geometry::Attributes::Normal);
  for (uint32_t i = 0; i < mesh.GetVertexCount(); ++i) {
    const CbVector3f position = mesh.GetPositions()[i];
    if (position.z > 0) mesh.SetPosition(i, position - 0.2f * normals[i]);
  }
}

}  // namespace

// Single objects

KvSceneObject* CPlatform3DScene::FindObject(const QUuid& id, EObjectKind kind) const {
  if (!objects_) return nullptr;
  const QString name = MakeName(id, kind);
  for (KvSceneObject* object : GetGroup(kind).GetObjectList()) {
    if (object->GetName() == name) return object;
  }
  return nullptr;
}

void CPlatform3DScene::SetTriangulationObject(const QUuid& id, EObjectKind kind, const CTriangulation& mesh) {
  if (mesh.IsEmpty()) return RemoveObject(id, kind);
  auto* object = dynamic_cast<KvTriangulationObject*>(FindObject(id, kind));
  uint64_t& shownRevision = shownRevisions_[{kind, id}];
  if (object && shownRevision == mesh.GetRevision()) return;
  shownRevision = mesh.GetRevision();

  const auto copy = std::make_shared<CTriangulation>(mesh);
  if (kind >= AuxiliaryPlatform) Shrink(*copy);
  if (object) {
    object->SetData(copy);
    object->Update();
    return;
  }
  object = &GetGroup(kind).AppendItem(std::make_unique<KvTriangulationObject>(copy));
  object->SetName(MakeName(id, kind));
  bindMaterials(*object, kind);
}

void CPlatform3DScene::bindMaterials(KvSceneObject& object, EObjectKind kind) {
  object.SetPickable(kind == Model);
  for (const auto& [key, property] : materials_) {
    if (key.first == kind) object.GetMaterial(getObjectState(key.second)).SetProperty(0, property);
  }
  KvMaterial& material = object.GetMaterial(KvSceneObject::eOS_Normal);
  if (kind == Label) material.SetProperty(1, materials_.at({Baseplate, Normal}));
  if (kind == Model) material.SetShader(0, penetrationEffect_.Get());
}

void CPlatform3DScene::RemoveObject(const QUuid& id, EObjectKind kind) {
  shownRevisions_.erase({kind, id});
  if (KvSceneObject* object = FindObject(id, kind)) GetGroup(kind).RemoveItem(*object);
}

KvSceneObject::EObjectState CPlatform3DScene::getObjectState(EModelHighlight highlight) {
  static constexpr EState c_states[] = {KvSceneObject::eOS_Normal, KvSceneObject::eOS_Selected,
                                        KvSceneObject::eOS_MarkedSelected, KvSceneObject::eOS_Marked};
  return c_states[highlight];
}

void CPlatform3DScene::SetObjectPlacement(const QUuid& id, EObjectKind kind, const KvTransformation& transformation,
                                          EModelHighlight highlight, bool visible) {
  KvSceneObject* object = FindObject(id, kind);
  if (!object) return;
  object->SetTransformation(transformation);
  object->SetCurrentState(getObjectState(highlight));
  object->SetVisible(visible);
}

// Layers

void CPlatform3DScene::BuildLayerObjects(const CPlatform& platform, const CLayer& layer) {
  const QUuid& id = layer.UUID;
  SetTriangulationObject(id, Baseplate, *layer.BaseplateTriangulation);
  SetTriangulationObject(id, Label, *layer.LabelTriangulation);
  SetTriangulationObject(id, ReferenceBlock, *layer.ReferenceBlockTriangulation);

  const CLayer* next = platform.GetNextLayer(layer);
  query_.nextLayer = next ? next->UUID : QUuid();
  SetTriangulationObject(id, ColumnShafts, next ? *next->ColumnShaftsTriangulation : CTriangulation());
  SetTriangulationObject(id, ColumnArches, next ? *next->ColumnArchesTriangulation : CTriangulation());

  buildAuxiliaryLayerObjects(layer);
  shownLayers_.insert(id);
  ApplyLayerVisibility(id);
}

void CPlatform3DScene::RemoveLayerObjects(const QUuid& layer) {
  for (const EObjectKind kind : {LayerVolume, Baseplate, Label, ReferenceBlock, ColumnShafts, ColumnArches,
                                 AuxiliaryLayerLabel, AuxiliaryLayerReferenceBlock, AuxiliaryLayerColumnShafts}) {
    RemoveObject(layer, kind);
  }
  shownLayers_.erase(layer);
}

void CPlatform3DScene::ApplyLayerVisibility(const QUuid& layer) {
  namespace Keys = VNB::GUISettings::View::Visibility;
  for (const EObjectKind kind : {Baseplate, Label, ReferenceBlock}) {
    SetObjectPlacement(layer, kind, {}, Normal, viewSettings_.Get(Keys::Baseplates));
  }
  for (const EObjectKind kind : {ColumnShafts, ColumnArches}) {
    SetObjectPlacement(layer, kind, {}, Normal, viewSettings_.Get(Keys::Columns));
  }
}

void CPlatform3DScene::BuildLayerVolume(const CPlatform& platform, const QUuid& layer) {
  CTriangulation volume;
  CPlatformTriangulator(platform).TriangulateLayerVolume(layer, volume);
  RemoveObject(layer, LayerVolume);  // it may have another contour now
  if (isBuildVolumeElliptic_) {
    SetTriangulationObject(layer, LayerVolume, volume);
  } else {
    setBoxEdges(layer, LayerVolume, ComputeBoundingBox(volume));
  }
}

/// Only the edges: a wire frame would show the diagonals of the faces, too.
void CPlatform3DScene::setBoxEdges(const QUuid& id, EObjectKind kind, const KvBoundingBox3D& box) {
  if (!box.IsValid()) return;
  static constexpr int c_edges[12][2] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6},
                                         {6, 7}, {7, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
  auto edges = std::make_shared<KvPolyline3D>();
  for (const auto& edge : c_edges) {
    for (const int corner : edge) edges->AppendVertexTail(box.GetCorner(corner));
  }
  auto& object = GetGroup(kind).AppendItem(std::make_unique<KvPolylineObject>(std::move(edges)));
  object.SetName(MakeName(id, kind));
  object.SetStyle(KvLineObject::eS_Dashed);  // leaves out the ways from edge to edge
  object.SetLineWidth(0.6f);
  bindMaterials(object, kind);
}

// The printer's build volume

void CPlatform3DScene::BuildBuildVolume(const CPlatform& platform) {
  CTriangulation volume;
  CPlatformTriangulator(platform).TriangulateBuildVolume(volume);
  SetTriangulationObject(platform.UUID, BuildVolume, volume);
  PlaceBuildVolume(platform);

  // Without a volume nothing can lie outside of it.
  auto* object = static_cast<KvTriangulationObject*>(FindObject(platform.UUID, BuildVolume));
  if (!object && penetrationEffect_) GetSceneGraph().RemoveItem(*penetrationEffect_);
  if (!object || penetrationEffect_) return;
  penetrationEffect_ = &GetSceneGraph().AppendViewItem(std::make_unique<KvEffectPhongPenetration>());
  penetrationEffect_->SetPenetrationColor(c_outside);
  penetrationEffect_->SetPenetrationMode(KvEffectPhongPenetration::EPenetrationMode::Outside);
  penetrationEffect_->AddPenetratingObject(*object);
  for (KvSceneObject* model : GetGroup(Model).GetObjectList()) {
    model->GetMaterial(KvSceneObject::eOS_Normal).SetShader(0, penetrationEffect_.Get());
  }
}

void CPlatform3DScene::PlaceBuildVolume(const CPlatform& platform) {
  // The working layer is shown on the ground.
  KvTransformation transformation;
  transformation.SetTranslation(
      {0, 0, -CPlatformTriangulator(platform).GetHeightBelowLayer(platform.WorkingLayerUUID)});
  SetObjectPlacement(platform.UUID, BuildVolume, transformation, Normal, false);
}

// Models

void CPlatform3DScene::BuildModelObjects(const CModel& model) {
  const QUuid& id = model.UUID;
  SetTriangulationObject(id, Model, *model.Triangulation);
  SetTriangulationObject(id, Supports, *model.SupportsTriangulation);
  setAuxiliaryObject(id, AuxiliaryModel, model.GetCollisionGeometryCache());
  shownModels_.insert(id);
  UpdateModelObjects(model);
}

void CPlatform3DScene::UpdateModelObjects(const CModel& model) {
  const QUuid& id = model.UUID;
  const EModelHighlight highlight = selectedModels_.contains(id)                 ? Selected
                                    : modelsWithSelectedExternalId_.contains(id) ? SameExternalId
                                    : collidingModels_.contains(id)              ? Colliding
                                                                                 : Normal;
  SetObjectPlacement(id, Model, model.Transformation, highlight, true);
  SetObjectPlacement(id, Supports, model.Transformation, Normal, true);
  if (showsAuxiliaryObjects_) {
    // Collision geometry was made from the model as it was oriented.
    const CbMatrix4Rf sinceOriented =
        model.InitialTransformation->GetMatrix().GetInverse() * model.Transformation->GetMatrix();
    SetObjectPlacement(id, AuxiliaryModel, KvTransformation(sinceOriented), Normal, true);
  }
}

void CPlatform3DScene::RemoveModelObjects(const QUuid& model) {
  for (const EObjectKind kind : {Model, Supports, AuxiliaryModel}) RemoveObject(model, kind);
  shownModels_.erase(model);
}

// Collision geometry

void CPlatform3DScene::setAuxiliaryObject(const QUuid& id, EObjectKind kind,
                                          const std::shared_ptr<const CTriangulation>& mesh) {
  SetTriangulationObject(id, kind, showsAuxiliaryObjects_ && mesh ? *mesh : CTriangulation());
}

void CPlatform3DScene::buildAuxiliaryLayerObjects(const CLayer& layer) {
  const CLayer::CCollisionGeometry& geometry = layer.GetCollisionGeometryCache();
  setAuxiliaryObject(layer.UUID, AuxiliaryLayerLabel, geometry[0]);
  setAuxiliaryObject(layer.UUID, AuxiliaryLayerReferenceBlock, geometry[1]);
  setAuxiliaryObject(layer.UUID, AuxiliaryLayerColumnShafts, geometry[2]);
}

void CPlatform3DScene::buildAuxiliaryObjects(const CPlatform& platform) {
  setAuxiliaryObject(platform.UUID, AuxiliaryPlatform, platform.GetCollisionGeometryCache());
  for (const QUuid& id : shownLayers_) {
    if (const CLayer* layer = platform.FindLayer(id)) buildAuxiliaryLayerObjects(*layer);
  }
  for (const QUuid& id : shownModels_) {
    const CModel* model = platform.FindModel(id);
    if (!model) continue;
    setAuxiliaryObject(id, AuxiliaryModel, model->GetCollisionGeometryCache());
    UpdateModelObjects(*model);
  }
}

// Colours

void CPlatform3DScene::SetMaterialColor(EObjectKind kind, EModelHighlight highlight, KvColorRGBA color, float opacity) {
  std::shared_ptr<KvPropertyPhong>& property = materials_[{kind, highlight}];
  if (!property) property = std::make_shared<KvPropertyPhong>();
  SetPhongColor(*property, color);
  property->SetOpacity(opacity);
}

void CPlatform3DScene::ApplyMaterials() {
  namespace Keys = VNB::ColorSettings::Platform;
  SetMaterialColor(LayerVolume, Normal, KvColorRGBA::c_BLACK, isBuildVolumeElliptic_ ? 0.1f : 0.3f);
  for (const auto& [kind, key] : {std::pair{Baseplate, Keys::Baseplate},
                                  {Label, Keys::Label},
                                  {ReferenceBlock, Keys::ReferenceBlock},
                                  {ColumnShafts, Keys::Column},
                                  {ColumnArches, Keys::Column},
                                  {Model, Keys::Model},
                                  {Supports, Keys::Support}}) {
    SetMaterialColor(kind, Normal, {colorSettings_.Get(key)});
  }
  for (const EObjectKind kind : {AuxiliaryPlatform, AuxiliaryLayerLabel, AuxiliaryLayerReferenceBlock,
                                 AuxiliaryLayerColumnShafts, AuxiliaryModel}) {
    // The walls around the platform would hide everything.
    SetMaterialColor(kind, Normal, c_auxiliary, kind == AuxiliaryPlatform ? 0.1f : 1);
  }
  SetMaterialColor(Model, Selected, c_selected);
  SetMaterialColor(Model, SameExternalId, c_sameExternalId);
  SetMaterialColor(Model, Colliding, c_colliding);
}
