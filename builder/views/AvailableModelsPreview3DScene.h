#pragma once

#include "builder/views/VMAnalyzeScene.h"
#include "interaction/D3DSceneInteractive.h"
#include "interaction/EdgeSmoothing.h"

/// Shows a model file before it is added to a platform. Put it into a KvSceneWidget, which creates it.
class CAvailableModelsPreview3DScene : public KvD3DSceneInteractive {
 public:
  CAvailableModelsPreview3DScene();
  ~CAvailableModelsPreview3DScene() override;

  /// Takes the place of the model shown before and is drawn at once. False when the file cannot be loaded: then, as
  /// with an empty path, the scene is empty.
  bool ShowModel(const QString& path);

 protected:
  void onCreate() override;
  void onDestroy() override;
  void handleException(std::exception_ptr exception) override;

 private:
  void lookAtModel();

  KvEdgeSmoothing edgeSmoothing_{*this};
  CVMAnalyzeScene analyzeMode_{GetViewModeManager()};
};
