// Lit meshes, translucent ones, marks where they cut each other, and lines.

#include <cmath>

#include "examples/scene_gallery/Gallery.h"
#include "view3d/analysis/EffectPhongPenetration.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/tools/StandardScene.h"

using Geometry::EPrimitiveType;

namespace {

void Meshes(CStage& stage) {
  stage.AddMesh(MakeShape(EPrimitiveType::Cube, {10, 10, 10}, {-12, 0, 5}), KvColorRGBA::c_ROYALBLUE);
  stage.AddMesh(MakeShape(EPrimitiveType::Sphere, {10, 10, 10}, {0, 0, 5}), KvColorRGBA::c_GOLD);
  stage.AddMesh(MakeShape(EPrimitiveType::Cylinder, {10, 10, 10}, {12, 0, 0}), KvColorRGBA::c_ORANGERED);
  stage.LookFrom();
}

void TranslucentMeshes(CStage& stage) {
  stage.AddMesh(MakeShape(EPrimitiveType::Cube, {10, 10, 10}), KvColorRGBA::c_ROYALBLUE, 0.4f);
  stage.AddMesh(MakeShape(EPrimitiveType::Sphere, {9, 9, 9}, {5, 0, 3}), KvColorRGBA::c_GOLD, 0.6f);
  stage.AddMesh(MakeShape(EPrimitiveType::Cylinder, {3, 3, 16}, {-1, 0, -8}), KvColorRGBA::c_ORANGERED);
  stage.LookFrom();
}

void Penetration(CStage& stage) {
  auto& volume = stage.AddMesh(MakeShape(EPrimitiveType::Cube, {10, 10, 10}), KvColorRGBA::c_LIGHTSKYBLUE, 0.2f);
  auto& marking = stage.AddToView<KvEffectPhongPenetration>();
  marking.SetPenetrationColor(KvColorRGBA::c_RED);
  marking.SetPenetrationMode(KvEffectPhongPenetration::EPenetrationMode::Outside);
  marking.AddPenetratingObject(volume);
  auto& ball = stage.AddMesh(MakeShape(EPrimitiveType::Sphere, {8, 8, 8}, {3, 0, 3}), KvColorRGBA::c_GOLD);
  ball.GetMaterial(KvSceneObject::eOS_Normal).SetShader(0, &marking);
  stage.LookFrom();
}

void WideLine(CStage& stage) {
  auto helix = std::make_shared<KvPolyline3D>();
  for (float angle = 0; angle < 25; angle += 0.2f) {
    helix->AppendVertexTail(CbVector3f{5 * std::cos(angle), 5 * std::sin(angle), angle / 2});
  }
  auto& line = stage.Add<KvPolylineObject>(helix);
  line.SetLineWidth(4);
  Paint(line, KvColorRGBA::c_ROYALBLUE);
  stage.LookFrom();
}

const SGalleryEntries c_entries{
    {"meshes", Meshes},
    {"meshes_translucent", TranslucentMeshes},
    {"penetration", Penetration},
    {"wide_line", WideLine},
};

}  // namespace
