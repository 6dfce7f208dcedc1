#pragma once

#include <QUuid>

#include "builder/framework/StateHash.h"

class CPlatform;
class CVNBState;

/// Tells a platform's view what has changed. Reads the state alone.
///
/// The hash covers all that the view shows. The other operations say which part the current update cycle has changed;
/// without the platform all are false.
class CPlatform3DSceneQuery {
 public:
  QUuid platform;
  QUuid nextLayer;  ///< the layer above the shown one, whose columns are shown with it

  CStateHash ComputeResultHash(const CVNBState&) const;

  bool HasAuxiliaryDataChanged(const CVNBState&) const;
  bool HasBuildVolumeChanged(const CVNBState&) const;
  bool HasLayerGeometryChanged(const CVNBState&, const QUuid& layer) const;  ///< or which layer is the next one
  bool HasLayerContentChanged(const CVNBState&, const QUuid& layer) const;   ///< all that its volume depends on
  bool HasModelGeometryChanged(const CVNBState&, const QUuid& model) const;
  bool HasModelTransformationChanged(const CVNBState&, const QUuid& model) const;
  bool HasInfoChanged(const CVNBState&) const;  ///< also what the height below the working layer depends on
  bool HasCollisionInformationChanged(const CVNBState&) const;
  bool HasGuiSettingsChanged(const CVNBState&) const;
  bool HasWorkingLayerChanged(const CVNBState&) const;
  bool HasShownModelsChanged(const CVNBState&) const;
  bool HasSelectionChanged(const CVNBState&) const;
};
