#pragma once

#include <memory>
#include <vector>

#include "foundation/shapes/PolylineTriangulation.h"
#include "foundation/shapes/Primitive.h"

class KvD3DScene;
class KvGlyphObject;
class KvGroupObject;
class KvHermiteSpline;
class KvHermiteSplineObject;
class KvPlanarRegion;
class KvPlaneObject;
class KvPolylineObject;
class KvSceneGraph;
class KvSceneObject;
class KvSceneObjectList;
class KvSurfelCollectionBase;
class KvSurfelCollectionObject;
class KvTriangulationObject;

/// Puts common objects into a scene in one call, and asks for a frame. An object goes into the given group, or without
/// one into the top level group, and shares the data that it is given.
namespace KvSceneObjectFactory {

using PolylineList = std::vector<std::shared_ptr<KvPolyline3D>>;

/// What all creators with a colour do: in its normal state the object gets that colour, its alpha as opacity, and a
/// Phong effect of its own among the view items.
void ApplyFactoryColor(KvSceneGraph& graph, KvSceneObject& object, KvColorRGBA color);

/// One glyph.
KvGlyphObject& Create(KvD3DScene& scene, const CbVector3f& position, float size, Geometry::EPrimitiveType type,
                      KvGroupObject* group = nullptr);
KvGlyphObject& Create(KvD3DScene& scene, KvColorRGBA color, const CbVector3f& position, float size,
                      Geometry::EPrimitiveType type, KvGroupObject* group = nullptr);

KvPlaneObject& Create(KvD3DScene& scene, const KvPlanarRegion& region, float size, bool withArrow,
                      KvGroupObject* group = nullptr);

KvHermiteSplineObject& Create(KvD3DScene& scene, std::shared_ptr<KvHermiteSpline> spline,
                              KvGroupObject* group = nullptr);
KvHermiteSplineObject& Create(KvD3DScene& scene, KvColorRGBA color, std::shared_ptr<KvHermiteSpline> spline,
                              KvGroupObject* group = nullptr);

KvPolylineObject& Create(KvD3DScene& scene, std::shared_ptr<KvPolyline3D> polyline, KvGroupObject* group = nullptr);
KvPolylineObject& Create(KvD3DScene& scene, KvColorRGBA color, std::shared_ptr<KvPolyline3D> polyline,
                         KvGroupObject* group = nullptr);

KvTriangulationObject& Create(KvD3DScene& scene, std::shared_ptr<Geometry::CTriangulation> mesh,
                              KvGroupObject* group = nullptr);
KvTriangulationObject& Create(KvD3DScene& scene, KvColorRGBA color, std::shared_ptr<Geometry::CTriangulation> mesh,
                              KvGroupObject* group = nullptr);

/// In the surfels' own colours, or in one; in all states.
KvSurfelCollectionObject& Create(KvD3DScene& scene, const std::shared_ptr<KvSurfelCollectionBase>& surfels,
                                 KvGroupObject* group = nullptr);
KvSurfelCollectionObject& Create(KvD3DScene& scene, const std::shared_ptr<KvSurfelCollectionBase>& surfels,
                                 KvColorRGBA color, KvGroupObject* group = nullptr);

/// One object for each polyline, with its index behind its name; they are appended to `created` unless that is null.
/// With groupThem several of them get a new group around them.
void Create(KvD3DScene& scene, const PolylineList& polylines, KvSceneObjectList* created,
            KvGroupObject* group = nullptr, bool groupThem = false);
void Create(KvD3DScene& scene, KvColorRGBA color, const PolylineList& polylines, KvSceneObjectList* created,
            KvGroupObject* group = nullptr, bool groupThem = false);

/// One object over a copy of each line.
void Create(KvD3DScene& scene, KvColorRGBA color, const KvPolylineTriangulationList& lines,
            KvGroupObject* group = nullptr);
/// The mesh and copies of its lines, in the group "triangulation lines list/triangulation lines".
void Create(KvD3DScene& scene, std::shared_ptr<Geometry::CTriangulation> mesh,
            const KvPolylineTriangulationList& lines);

}  // namespace KvSceneObjectFactory
