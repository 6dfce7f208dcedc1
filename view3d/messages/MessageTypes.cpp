// The kinds of messages, for whoever looks a run-time type up by its name. They have no classes: every message is a
// function (see KvRunnableScene).

#include "foundation/base/RTTI.h"

namespace {

const CbRTTI c_runnable{"KvRunnableScene"};
const CbRTTI c_message{"KvMessageRunnable"};
const CbRTTI c_sceneMessage{"KvMessageRunnableScene", {&c_message}};
const CbRTTI c_window{"KvMessageD3DScene", {&c_sceneMessage}};
const CbRTTI c_graph{"KvMessageSceneGraph", {&c_sceneMessage}};
const CbRTTI c_object{"KvMessageSceneObject", {&c_sceneMessage}};
const CbRTTI c_group{"KvMessageGroupObject", {&c_object}};
const CbRTTI c_polyline{"KvMessagePolylineObject", {&c_sceneMessage}};
const CbRTTI c_spline{"KvMessageHermiteSplineObject", {&c_sceneMessage}};
const CbRTTI c_surfels{"KvMessageSurfelCollectionObject", {&c_sceneMessage}};
const CbRTTI c_triangulation{"KvMessageTriangulationObject", {&c_sceneMessage}};

}  // namespace
