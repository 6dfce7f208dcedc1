#pragma once

#include "builder/reactivemfc/DockablePane.h"
#include "builder/reactivemfc/PropletGridCtrl.h"
#include "builder/schemas/LayerPropertiesSchema.h"

class CCommands;
class CLayer;
class CPlatform;
class CVNBState;

/// The baseplate, label and nesting of the working layer, and the columns that stand on it: these belong to the layer
/// above. Read-only during the preview.
class CLayerPropertiesPane : public ReactiveMFC::CDockablePane {
 public:
  explicit CLayerPropertiesPane(CCommands&);

 private:
  /// A grid with a schema of its own, which follows the values that it shows.
  struct SLayerGrid {
    ReactiveMFC::CPropletGridCtrl::Keys groups;
    ReactiveMFC::CPropletGridCtrl* grid = nullptr;
    CLayerPropertiesSchema schema = {};
    CStateHash shown = {};

    void Show(const CPlatform*, const CLayer*);
  };
  void showLayers(const CVNBState&);

  SLayerGrid working_, above_;
  CSubscription subscription_;
};
