#pragma once

#include <string>
#include <vector>

#include <QUuid>

#include "view3d/render/D3DScene.h"

class CLayer;
class CPlatform;
class KvCameraObject;
class KvGroupObject;

/// Pictures of a platform's layers from straight above, as they are printed, with the places of what they show.
class CReport3DScene : public KvD3DScene {
 public:
  struct SPicture {
    QImage image;
    QPoint origin, farCorner;  ///< of the build area
    bool elliptic = false;
    struct SModel {
      QUuid id;
      QPoint position;
    };
    std::vector<SModel> models;  ///< from left to right, those above each other from the top
  };

  CReport3DScene();
  ~CReport3DScene() override;

  /// Shows the models of the layer, and nothing else, in a picture of that many pixels. False when a model is missing
  /// or the picture cannot be drawn.
  bool RenderPicture(const CPlatform& platform, const CLayer& layer, uint32_t width, uint32_t height);
  const SPicture& GetLayerPicture() const { return picture_; }
  /// Why the last picture could not be drawn; empty when it could.
  const std::string& GetFailure() const { return failure_; }

 protected:
  void onCreate() override;
  void handleException(std::exception_ptr exception) override;

 private:
  bool BuildPictureContent(const CPlatform& platform, const CLayer& layer);

  KvCameraObject* camera_ = nullptr;
  KvGroupObject* models_ = nullptr;
  SPicture picture_;
  std::string failure_;
};
