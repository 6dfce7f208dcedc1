#include <gtest/gtest.h>

#include <set>
#include <string>

#include "foundation/base/RTTI.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Stored.h"
#include "tests/view3d/Scenes.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

constexpr int c_made = 1, c_copied = 2;

struct SRecord {
  const char* name;
  const char* bases;
  int functions = 0;  ///< that it must have; what stands in a scene has more, so that the scene can be read back
};

// Stored scenes and inspection tools know the classes by these names.
constexpr SRecord c_records[] = {
    {"KvAnimatedObject", ""},
    {"KvAnimationBase", ""},
    {"KvEffectPhongAmbientOcclusionBase", ""},
    {"KvLayoutComponent", ""},
    {"KvLayoutBoxHandle", ""},
    {"KvLayoutButtonHandle", ""},
    {"KvLayoutCheckBoxButtonHandle", ""},
    {"KvLayoutComponentHandle", ""},
    {"KvLayoutControlHandle", ""},
    {"KvLayoutRadioButtonHandle", ""},
    {"KvLayoutSliderHandle", ""},
    {"KvLayoutStaticHandle", ""},
    {"KvLineWidthManager", ""},
    {"KvMeshOperator", ""},
    {"KvPickInfo", "", c_copied},
    {"KvRunnableScene", ""},
    {"KvSceneMessageWrapper", ""},
    {"KvSceneObjectBase", ""},
    {"KvShaderProperty", ""},
    {"KvVisualizeOperatorArea", ""},
    {"KvVisualizeOperatorHandle", ""},
    {"KvSceneObject", "KvSceneObjectBase"},
    {"KvSceneControl", "KvSceneObjectBase KvAnimatedObject"},
    {"KvArrowFlatObject", "KvSceneObject"},
    {"KvBackgroundGridObject", "KvSceneObject"},
    {"KvBackgroundTextureObject", "KvSceneObject"},
    {"KvBillboardBaseObject", "KvSceneObject"},
    {"KvCameraObject", "KvSceneObject", c_made},
    {"KvClipPlaneObject", "KvSceneObject"},
    {"KvGradientObject", "KvSceneObject", c_made},
    {"KvGroupObject", "KvSceneObject", c_made},
    {"KvLabelObject", "KvSceneObject", c_made},
    {"KvLightObject", "KvSceneObject"},
    {"KvLineObject", "KvSceneObject"},
    {"KvMeshObject", "KvSceneObject"},
    {"KvPointCloudObject", "KvSceneObject", c_made | c_copied},
    {"KvQuadObject", "KvSceneObject"},
    {"KvRenderSceneObjectToTexture", "KvSceneObject"},
    {"KvRulerObject", "KvSceneObject", c_made},
    {"KvShader", "KvSceneObject"},
    {"KvShadowMapObjectBase", "KvSceneObject"},
    {"KvSurfelCollectionObject", "KvSceneObject"},
    {"KvTextureObject", "KvSceneObject"},
    {"KvTrackBallObject", "KvSceneObject"},
    {"KvBoundedPlaneObject", "KvGroupObject"},
    {"KvBoxObject", "KvGroupObject"},
    {"KvClipLinesObject", "KvGroupObject"},
    {"KvCoordinateSystemObject", "KvGroupObject", c_made},
    {"KvCrossHairCursorObject", "KvGroupObject"},
    {"KvCSGProduct", "KvGroupObject", c_made},
    {"KvDiskObjectGrid", "KvGroupObject"},
    {"KvMeasuringTapeObject", "KvGroupObject"},
    {"KvPlaneObject", "KvGroupObject"},
    {"KvRegionSelectionObject", "KvGroupObject"},
    {"KvSceneGraphZoomObject", "KvGroupObject"},
    {"KvStockObject", "KvGroupObject", c_made},
    {"KvBoxObjectArrow", "KvBoxObject"},
    {"KvBoxObjectText", "KvBoxObject"},
    {"KvBillboardShadowObject", "KvBillboardBaseObject"},
    {"KvBillboardTexturedObject", "KvBillboardBaseObject"},
    {"KvBackgroundTextureObjectWithCrosshair", "KvBackgroundTextureObject"},
    {"KvBackbufferZoomObjectToTexture", "KvRenderSceneObjectToTexture"},
    {"KvTriangulationObject", "KvMeshObject", c_made},
    {"KvClipPatchObject", "KvTriangulationObject", c_made},
    {"KvPrimitiveObject", "KvTriangulationObject", c_made},
    {"KvTetrahedralizationObject", "KvTriangulationObject", c_made},
    {"KvText3DObject", "KvTriangulationObject"},
    {"KvTexturePlaneObject", "KvTriangulationObject"},
    {"KvTriangulationObjectRegion", "KvTriangulationObject", c_made},
    {"KvCursorObject", "KvPrimitiveObject"},
    {"KvGlyphObject", "KvPrimitiveObject", c_made},
    {"KvOrientedSurfaceCursorObject", "KvPrimitiveObject", c_made},
    {"KvOctreeObject", "KvGlyphObject"},
    {"KvHermiteSplineObject", "KvLineObject", c_made},
    {"KvPolylineObject", "KvLineObject", c_made},
    {"KvScreenPolylineObject", "KvPolylineObject"},
    {"KvTexture2DObject", "KvTextureObject", c_made},
    {"KvTexture3DObject", "KvTextureObject"},
    {"KvTextureDepthObject", "KvTextureObject"},
    {"KvColorMapTextureObject", "KvTexture2DObject"},
    {"KvTexture2DProjectedObject", "KvTexture2DObject"},
    {"KvBackbufferZoomTexture2DObject", "KvTexture2DObject"},
    {"KvTexture3DProjectedObject", "KvTexture3DObject"},
    {"KvShadowMapObjectClassic", "KvShadowMapObjectBase"},
    {"KvShadowMapObjectVariance", "KvShadowMapObjectBase"},
    {"KvShadowMapObjectPCF", "KvShadowMapObjectClassic"},
    {"KvSceneControlCarousel", "KvSceneControl"},
    {"KvSceneControlGroup", "KvSceneControl", c_made},
    {"KvSceneControlSlider", "KvSceneControl"},
    {"KvSceneControlStatic", "KvSceneControl"},
    {"KvColorScaleLegend", "KvSceneControlStatic"},
    {"KvSceneControlMultiTextured", "KvSceneControlStatic"},
    {"KvSceneControlPieTimer", "KvSceneControlStatic"},
    {"KvSceneControlRoundedEdgeRect", "KvSceneControlStatic"},
    {"KvSceneControlStaticAutoPositioning", "KvSceneControlStatic"},
    {"KvSceneControlButton", "KvSceneControlMultiTextured"},
    {"KvSceneControlCheckBoxButton", "KvSceneControlButton"},
    {"KvSceneControlRadioButton", "KvSceneControlCheckBoxButton"},
    {"KvEffect", "KvShader"},
    {"KvEffectMetallic", "KvEffect", c_made},
    {"KvEffectPhong", "KvEffect", c_made},
    {"KvEffectPhongCSG", "KvEffect"},
    {"KvEffectPhongCSGSharedResource", "KvEffect"},
    {"KvEffectPieTimer", "KvEffect", c_made},
    {"KvEffectPostProcess", "KvEffect"},
    {"KvEffectShadowMapBase", "KvEffect"},
    {"KvEffectSimple", "KvEffect", c_made},
    {"KvEffectTextureDepth", "KvEffect", c_made},
    {"KvEffectTransparencyDepthPeelingMRT", "KvEffect", c_made},
    {"KvEffectTransparencyDepthPeelingSRT", "KvEffect", c_made},
    {"KvEffectTransparencyLinkedLists", "KvEffect"},
    {"KvEffectTransparencyWeightedAverage", "KvEffect"},
    {"KvEffectWideLine", "KvEffect"},
    {"KvEffectPhongDistance", "KvEffectPhong"},
    {"KvEffectPhongNormalMap", "KvEffectPhong"},
    {"KvEffectPhongNormalMapTangentSpace", "KvEffectPhong"},
    {"KvEffectPhongPenetration", "KvEffectPhong"},
    {"KvEffectPhongReflectionLines", "KvEffectPhong"},
    {"KvEffectPhongSurfel", "KvEffectPhong"},
    {"KvEffectPhongTexture2D", "KvEffectPhong"},
    {"KvEffectPhongTexture3D", "KvEffectPhong"},
    {"KvEffectPhongTube", "KvEffectPhong"},
    {"KvEffectPhongTweening", "KvEffectPhong"},
    {"KvEffectPhongUndercut", "KvEffectPhong"},
    {"KvEffectPhongAmbientOcclusion", "KvEffectPhongAmbientOcclusionBase KvEffectPhong"},
    {"KvEffectPhongAmbientOcclusionTexture2D", "KvEffectPhongAmbientOcclusionBase KvEffectPhongTexture2D"},
    {"KvEffectPhongSplat", "KvEffectPhongSurfel", c_made},
    {"KvEffectPostProcessSMAA", "KvEffectPostProcess"},
    {"KvEffectPostProcessZoom", "KvEffectPostProcess"},
    {"KvEffectShadowMapClassic", "KvEffectShadowMapBase"},
    {"KvEffectShadowMapPCF", "KvEffectShadowMapBase"},
    {"KvEffectShadowMapVariance", "KvEffectShadowMapBase"},
    {"KvPropertyMetallic", "KvShaderProperty", c_made | c_copied},
    {"KvPropertyPhong", "KvShaderProperty", c_made | c_copied},
    {"KvPropertyPhongSurfel", "KvPropertyPhong", c_made | c_copied},
    {"KvShadowMapPropertyBase", "KvPropertyPhong", c_made | c_copied},
    {"KvMeshOperatorVertexAttribute<float>", "KvMeshOperator", c_made},
    {"KvMeshOperatorVertexAttribute<CbVector2f>", "KvMeshOperator", c_made},
    {"KvMeshOperatorVertexAttribute<CbVector3f>", "KvMeshOperator", c_made},
    {"KvMeshOperatorVertexAttribute<CbVector4f>", "KvMeshOperator", c_made},
    {"KvMeshOperatorVertexAttribute<KvColor>", "KvMeshOperator", c_made},
    {"KvMeshOperatorConstant", "KvMeshOperator", c_made},
    {"KvMeshOperatorNormal", "KvMeshOperator", c_made},
    {"KvMeshOperatorParametersUnfold", "KvMeshOperator", c_made},
    {"KvMeshOperatorPosition", "KvMeshOperator", c_made},
    {"KvMeshOperatorTangentBasis", "KvMeshOperator", c_made},
    {"KvMeshOperatorThinShell", "KvMeshOperator", c_made},
    {"KvMeshOperatorThinShellRegion", "KvMeshOperator", c_made},
    {"KvMeshOperatorTriangleParameters", "KvMeshOperator", c_made},
    {"KvMeshOperatorTriangleType", "KvMeshOperator", c_made},
    {"KvPickInfoPolyline", "KvPickInfo", c_copied},
    {"KvPickInfoTriangulation", "KvPickInfo", c_copied},
    {"KvPickInfoGlyph", "KvPickInfoTriangulation", c_copied},
    {"KvAnimatedAlgorithm", "KvAnimationBase"},
    {"KvAnimatedObjectKeyFrame", "KvAnimatedObject"},
    {"KvAnimatedObjectKeyFrameCamera", "KvAnimatedObjectKeyFrame"},
    {"KvAnimatedObjectKeyFrameObject", "KvAnimatedObjectKeyFrame"},
    {"KvLayoutBox", "KvLayoutComponent"},
    {"KvLayoutManager", "KvLayoutComponent"},
    {"KvLayoutManagerControl", "KvLayoutComponent"},
    {"KvVisualizeOperatorAreaSphere", "KvVisualizeOperatorArea"},
    {"KvVisualizeOperatorAreaVertexColoring", "KvVisualizeOperatorArea"},
    {"KvVisualizeOperatorAreaVertexColoringMultipleSelection", "KvVisualizeOperatorAreaVertexColoring"},
    {"KvVisualizeOperatorAreaVertexColoringSelection", "KvVisualizeOperatorAreaVertexColoring"},
    {"KvVisualizeOperatorHandleRotationRing", "KvVisualizeOperatorHandle"},
    {"KvVisualizeOperatorHandleScalingTube", "KvVisualizeOperatorHandle"},
    {"KvVisualizeOperatorHandleTranslationTube", "KvVisualizeOperatorHandle"},
    {"KvD3DSceneMessageWrapper", "KvSceneMessageWrapper"},
    {"KvSceneGraphMessageWrapper", "KvSceneMessageWrapper"},
    {"KvSceneObjectMessageWrapper", "KvSceneMessageWrapper"},
    {"KvGroupObjectMessageWrapper", "KvSceneObjectMessageWrapper"},
    {"KvPolylineObjectMessageWrapper", "KvSceneObjectMessageWrapper"},
    {"KvSurfelCollectionObjectMessageWrapper", "KvSceneObjectMessageWrapper"},
    {"KvTriangulationObjectMessageWrapper", "KvSceneObjectMessageWrapper"},
    {"KvHermiteSplineObjectMessageWrapper", "KvPolylineObjectMessageWrapper"},
    {"KvMessageRunnableScene", "KvMessageRunnable"},
    {"KvMessageD3DScene", "KvMessageRunnableScene"},
    {"KvMessageHermiteSplineObject", "KvMessageRunnableScene"},
    {"KvMessagePolylineObject", "KvMessageRunnableScene"},
    {"KvMessageSceneGraph", "KvMessageRunnableScene"},
    {"KvMessageSceneObject", "KvMessageRunnableScene"},
    {"KvMessageSurfelCollectionObject", "KvMessageRunnableScene"},
    {"KvMessageTriangulationObject", "KvMessageRunnableScene"},
    {"KvMessageGroupObject", "KvMessageSceneObject"},
    {"KvFtProjectHermiteSplineSegmentsToMesh", "KvFtAlgorithm"},
    {"KvFtProjectPolylineInNormalDir", "KvFtAlgorithm"},
    {"KvFtProjectPolylineToTriangulation", "KvFtAlgorithm"},
    {"KvMpPickMeshTriangles", "KvMpAlgorithm"},
    {"KvMpTriangulationToMesh", "KvMpAlgorithm"},
};

std::string GetBaseNames(const CbRTTI& type) {
  std::string names;
  for (const CbRTTI* base : type.bases) {
    if (base) names += (names.empty() ? "" : " ") + std::string(base->name);
  }
  return names;
}

TEST(RunTimeTypes, AreRegisteredWithTheirBases) {
  EnsureGuiApplication();
  ASSERT_EQ(CbRTTI::Find("KvGroupObject"), &KvGroupObject::RTTI);
  for (const SRecord& record : c_records) {
    SCOPED_TRACE(record.name);
    const CbRTTI* const type = CbRTTI::Find(record.name);
    EXPECT_TRUE(type);
    if (!type) continue;
    EXPECT_EQ(GetBaseNames(*type), record.bases);
    EXPECT_TRUE(type->create || !(record.functions & c_made));
    EXPECT_TRUE(type->clone || !(record.functions & c_copied));
    if (!type->create) continue;
    const std::unique_ptr<IObject> object = type->create();
    EXPECT_TRUE(object->Is(*type)) << "what is made by a name has that name";
    EXPECT_TRUE(!type->clone || type->clone(*object)->Is(*type));
  }
}

/// Abstract ones, and those that are nothing without what their constructor gets.
const std::set<std::string> c_notStored{"KvEffect",
                                        "KvEffectPostProcess",
                                        "KvEffectShadowMapBase",
                                        "KvLineObject",
                                        "KvSceneObjectBase",
                                        "KvShader",
                                        "KvTextureObject",
                                        "KvBackbufferZoomObjectToTexture",
                                        "KvBackbufferZoomTexture2DObject",
                                        "KvBackgroundTextureObjectWithCrosshair",
                                        "KvRenderSceneObjectToTexture",
                                        "KvSceneGraphZoomObject",
                                        "KvTexturePlaneObject"};

TEST(RunTimeTypes, WhatStandsInASceneBeginsEmptyAndIsReadBackAndDrawn) {
  EnsureGuiApplication();
  CTestScene scene({16, 16}), read({16, 16});
  KvSceneGraph& graph = scene.GetSceneGraph();
  for (const SRecord& record : c_records) {
    SCOPED_TRACE(record.name);
    const CbRTTI& type = *CbRTTI::Find(record.name);
    if (!type.IsKindOf(KvSceneObjectBase::RTTI)) continue;
    EXPECT_EQ(!type.create, c_notStored.contains(record.name));
    if (!type.create) continue;
    if (type.IsKindOf(KvSceneControl::RTTI)) {
      graph.AppendControl(CreateByName<KvSceneControl>(record.name));
    } else {
      graph.AppendItem(CreateByName<KvSceneObject>(record.name));
    }
    const QImage picture = scene.Draw();
    EXPECT_TRUE(Load(read.GetSceneGraph(), Store(graph)));
    read.SetActiveCamera("camera", nullptr, false);
    EXPECT_TRUE(read.Draw() == picture);
    graph.RemoveAllItems();
    graph.RemoveAllControls();
  }
}

}  // namespace
