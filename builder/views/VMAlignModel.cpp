#include "builder/views/VMAlignModel.h"

#include "builder/actions/ModelActions.h"
#include "builder/state/VNBStateManager.h"
#include "builder/views/Platform3DScene.h"
#include "foundation/shapes/Primitive.h"
#include "foundation/shapes/Ray.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/PickInfo.h"
#include "view3d/tools/StandardScene.h"

namespace {

const Geometry::KvPrimitiveConfiguration c_arrow{
    .arrow = {.headLength = 3.5f, .headRadius = 2, .shaftLength = 3, .shaftRadius = 1.3f}};
constexpr CbVector3f c_arrowDirection{0, 0, 1}, c_down{0, 0, -1};
constexpr float c_hintDistance = 8;  // from the face to the arrow's tail

}  // namespace

void CVMAlignModel::registerEventHandlers() {
  KvViewModeManager& manager = *getViewModeManager();
  manager.RegisterEventHandler(KvMouseButtonRegistration{
      .mode = *this, .click = EventManager::ClickLeft, .press = [this](QPoint point) { return align(point); }});
  manager.RegisterEventHandler(
      KvMouseMoveRegistration{.mode = *this, .move = [this](QPoint point) { return hover(point); }});
}

int CVMAlignModel::onInit() {
  if (!CVMPlatformTool::onInit()) return 0;
  auto arrow = std::make_shared<Geometry::CTriangulation>(MakePrimitive(Geometry::EPrimitiveType::Arrow, c_arrow));
  hint_ = &addMarkerGroup("vm_align_model").AppendItem(std::make_unique<KvTriangulationObject>(std::move(arrow)));
  hint_->SetName("vm_align_model::hint");
  hint_->SetPickable(false);
  hint_->SetVisible(false);
  hint_->GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, MakePhongProperty(KvColorRGBA::c_GOLD));
  hintedFace_.reset();
  return 1;
}

void CVMAlignModel::updateMarkers() {
  const bool isShown = hintedFace_ && getScene().IsOnlySelection(hintedFace_->model);
  const KvSceneObject* object = isShown ? getScene().FindObject(hintedFace_->model, EObjectKind::Model) : nullptr;
  hint_->SetVisible(object != nullptr);
  if (!object) return;
  const CbMatrix4Rf atFace = CbMatrix4Rf::CreateRotationFromTo(c_arrowDirection, -hintedFace_->normal) *
                             CbMatrix4Rf::CreateTranslation(hintedFace_->point + c_hintDistance * hintedFace_->normal);
  hint_->SetTransformation(KvTransformation(atFace * object->GetWorldXform()));
}

/// Makes the model under the point the selection, or clears it over empty space.
std::optional<CVMAlignModel::SFace> CVMAlignModel::selectFace(QPoint point) {
  const std::optional<SModelHit> hit = pickModel(point);
  const QUuid model = hit ? hit->model : QUuid();
  if (pendingSelection_ ? *pendingSelection_ != model : !getScene().IsOnlySelection(model)) {
    selectOnly(model);
    pendingSelection_ = model;
    afterActions([this] { pendingSelection_.reset(); });
  }

  const auto* info = hit ? dynamic_cast<const KvPickInfoTriangulation*>(hit->info) : nullptr;
  if (!info) return {};
  const auto mesh = info->GetTriangulationObject()->GetScopedAccessRead();
  const auto& corners = mesh->GetTriangles()[info->GetTriangle()];
  const auto positions = mesh->GetPositions();
  const CbVector3f a = positions[corners[0]], b = positions[corners[1]], c = positions[corners[2]];
  return SFace{.model = model,
               .point = KvBarycentricCoordinates{info->GetTriangleU(), info->GetTriangleV()}.ToCartesian(a, b, c),
               .normal = Cross(b - a, c - a).GetNormalized()};
}

int CVMAlignModel::hover(QPoint point) {
  hintedFace_ = selectFace(point);
  if (hintedFace_ && hintedFace_->normal == CbVector3f{}) hintedFace_.reset();
  // Another selection brings a new picture by itself.
  if (!pendingSelection_ && (hintedFace_ || hint_->IsVisible())) getScene().InitiateRendering();
  return hintedFace_.has_value();
}

int CVMAlignModel::align(QPoint point) {
  const std::optional<SFace> face = selectFace(point);
  if (!face) return 0;
  if (face->normal == CbVector3f{}) return 1;
  hintedFace_.reset();  // the face turns away from the mouse
  const KvTransformation faceDown(CbMatrix4Rf::CreateRotationFromTo(face->normal, c_down));
  State().Dispatch(CSetModelsTransformationAction{
      getScene().GetPlatformId(),
      {{face->model, CSetModelsTransformationAction::EOperation::SetOrientation, faceDown}}});
  afterActions([this] { getScene().InitiateRendering(); });  // also when the face looked down already
  return 1;
}
