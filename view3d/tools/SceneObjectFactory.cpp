#include "view3d/tools/SceneObjectFactory.h"

#include <utility>

#include "view3d/effects/EffectPhong.h"
#include "view3d/lines/HermiteSplineObject.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/markers/PlaneObject.h"
#include "view3d/objects/GlyphObject.h"
#include "view3d/objects/SurfelCollectionObject.h"
#include "view3d/objects/SurfelMaterials.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/D3DScene.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace KvSceneObjectFactory {
namespace {

template <class TObject, class... Arguments>
TObject& Append(KvD3DScene& scene, KvGroupObject* group, Arguments&&... arguments) {
  KvGroupObject& father = group ? *group : scene.GetSceneGraph().GetSceneObjects();
  TObject& object = father.AppendItem(std::make_unique<TObject>(std::forward<Arguments>(arguments)...));
  scene.InitiateRendering();
  return object;
}

KvGroupObject* AppendGroup(KvD3DScene& scene, KvGroupObject* father, const QString& name) {
  auto& group = Append<KvGroupObject>(scene, father);
  group.SetName(name);
  return &group;
}

template <class TObject>
TObject& Colored(KvD3DScene& scene, KvColorRGBA color, TObject& object) {
  ApplyFactoryColor(scene.GetSceneGraph(), object, color);
  return object;
}

KvSurfelCollectionObject& CreateSurfelObject(KvD3DScene& scene, const std::shared_ptr<KvSurfelCollectionBase>& surfels,
                                             const std::shared_ptr<KvShaderProperty>& property, KvGroupObject* group) {
  auto& object = Append<KvSurfelCollectionObject>(scene, group, surfels);
  UseSurfelEffect(scene.GetSceneGraph(), object, property);
  return object;
}

}  // namespace

void ApplyFactoryColor(KvSceneGraph& graph, KvSceneObject& object, KvColorRGBA color) {
  const auto property = std::make_shared<KvPropertyPhong>();
  property->SetColorDiffuse(color);
  property->SetOpacity(static_cast<float>(color.GetAlpha()) / 255);
  KvMaterial& material = object.GetMaterial(KvSceneObject::eOS_Normal);
  material.SetShader(0, &graph.AppendViewItem(std::make_unique<KvEffectPhong>()));
  material.SetProperty(0, property);
}

// Single objects

KvGlyphObject& Create(KvD3DScene& scene, const CbVector3f& position, float size, Geometry::EPrimitiveType type,
                      KvGroupObject* group) {
  auto& object = Append<KvGlyphObject>(scene, group, type);
  object.AddGlyphInstance(CbMatrix4Rf::CreateScaling({size, size, size}) * CbMatrix4Rf::CreateTranslation(position));
  return object;
}

KvGlyphObject& Create(KvD3DScene& scene, KvColorRGBA color, const CbVector3f& position, float size,
                      Geometry::EPrimitiveType type, KvGroupObject* group) {
  return Colored(scene, color, Create(scene, position, size, type, group));
}

KvPlaneObject& Create(KvD3DScene& scene, const KvPlanarRegion& region, float size, bool withArrow,
                      KvGroupObject* group) {
  return Append<KvPlaneObject>(scene, group, region, size, withArrow);
}

KvHermiteSplineObject& Create(KvD3DScene& scene, std::shared_ptr<KvHermiteSpline> spline, KvGroupObject* group) {
  return Append<KvHermiteSplineObject>(scene, group, std::move(spline));
}

KvHermiteSplineObject& Create(KvD3DScene& scene, KvColorRGBA color, std::shared_ptr<KvHermiteSpline> spline,
                              KvGroupObject* group) {
  return Colored(scene, color, Create(scene, std::move(spline), group));
}

KvPolylineObject& Create(KvD3DScene& scene, std::shared_ptr<KvPolyline3D> polyline, KvGroupObject* group) {
  return Append<KvPolylineObject>(scene, group, std::move(polyline));
}

KvPolylineObject& Create(KvD3DScene& scene, KvColorRGBA color, std::shared_ptr<KvPolyline3D> polyline,
                         KvGroupObject* group) {
  return Colored(scene, color, Create(scene, std::move(polyline), group));
}

KvTriangulationObject& Create(KvD3DScene& scene, std::shared_ptr<Geometry::CTriangulation> mesh, KvGroupObject* group) {
  return Append<KvTriangulationObject>(scene, group, std::move(mesh));
}

KvTriangulationObject& Create(KvD3DScene& scene, KvColorRGBA color, std::shared_ptr<Geometry::CTriangulation> mesh,
                              KvGroupObject* group) {
  return Colored(scene, color, Create(scene, std::move(mesh), group));
}

KvSurfelCollectionObject& Create(KvD3DScene& scene, const std::shared_ptr<KvSurfelCollectionBase>& surfels,
                                 KvGroupObject* group) {
  return CreateSurfelObject(scene, surfels, MakeSurfelProperty(*surfels), group);
}

KvSurfelCollectionObject& Create(KvD3DScene& scene, const std::shared_ptr<KvSurfelCollectionBase>& surfels,
                                 KvColorRGBA color, KvGroupObject* group) {
  return CreateSurfelObject(scene, surfels, MakeSurfelProperty(*surfels, color), group);
}

// Lists of lines

void Create(KvD3DScene& scene, const PolylineList& polylines, KvSceneObjectList* created, KvGroupObject* group,
            bool groupThem) {
  if (groupThem && polylines.size() > 1)
    group = AppendGroup(scene, group, "polyline group (created by KvSceneObjectFactory)");
  for (size_t i = 0; i < polylines.size(); ++i) {
    KvPolylineObject& object = Create(scene, polylines[i], group);
    object.SetName(QString("%1 [%2]").arg(object.GetName()).arg(i));
    if (created) created->push_back(&object);
  }
}

void Create(KvD3DScene& scene, KvColorRGBA color, const PolylineList& polylines, KvSceneObjectList* created,
            KvGroupObject* group, bool groupThem) {
  KvSceneObjectList objects;  // the caller's list may hold others, which keep their colour
  Create(scene, polylines, &objects, group, groupThem);
  for (KvSceneObject* object : objects) {
    ApplyFactoryColor(scene.GetSceneGraph(), *object, color);
    if (created) created->push_back(object);
  }
}

void Create(KvD3DScene& scene, KvColorRGBA color, const KvPolylineTriangulationList& lines, KvGroupObject* group) {
  for (const KvPolylineTriangulation& line : lines)
    Create(scene, color, std::make_shared<KvPolylineTriangulation>(line), group);
}

void Create(KvD3DScene& scene, std::shared_ptr<Geometry::CTriangulation> mesh,
            const KvPolylineTriangulationList& lines) {
  KvGroupObject* const group =
      AppendGroup(scene, AppendGroup(scene, nullptr, "triangulation lines list"), "triangulation lines");
  Create(scene, std::move(mesh), group).SetName("triangulation");
  for (size_t i = 0; i < lines.size(); ++i) {
    Create(scene, std::make_shared<KvPolylineTriangulation>(lines[i]), group).SetName(QString("line %1").arg(i));
  }
}

}  // namespace KvSceneObjectFactory
