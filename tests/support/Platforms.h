#pragma once

#include <functional>

#include "builder/state/Platform.h"
#include "builder/state/Preferences.h"

/// Platforms with models on their layers, and the preferences that know where the models' files come from.
struct STestPlatform {
  CPreferences preferences;
  CPlatform platform;

  explicit STestPlatform(const QString& folder = "/models") {
    preferences.GetOrAddModelDirectory(folder, "{{id}}{{side}}", "");
    folder_ = folder;
    platform.Name = "Platform 7";
    platform.Printer.Name = "Printer";
    platform.Material.Name = "Clear";
    platform.AddLayer(0);
  }

  /// On the layer, at the place; its file is called after the id and the side.
  CModel& AddModel(const QString& id, Geometry::CTriangulation mesh, CbVector3f place, size_t layer = 0) {
    CModel& model = platform.Models.Append();
    model.ExternalID = id;
    model.Name = id;
    model.FilePath = folder_ + "/" + id + ".stl";
    model.Triangulation = std::move(mesh);
    model.Transformation.Modify().SetTranslation(place);
    model.LayerUUID = platform.Layers[layer].UUID;
    platform.Layers[layer].AddModelUUID(model.UUID);
    return model;
  }

 private:
  QString folder_;
};
