#pragma once

#include <QUuid>

#include "builder/framework/PropletData.h"

class CPlatform;
class CVNBState;

/// Asks, for each layer on which columns or the reference block pass through models, whether to nest it again.
void OfferRoomOnAllLayers(CPlatform&);

/// Models that the new layer lifts above the printer's height are arranged next to the platform.
struct CAddLayerAction {
  QUuid platform;
  int index;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// The layer's models are arranged next to the platform, on no layer.
struct CRemoveLayerAction {
  QUuid platform, layer;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// The operator goes on with another layer; an index outside the layers changes nothing.
struct CSelectLayerAction {
  QUuid platform;
  int index;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Only the given keys change.
struct CChangePropertiesOfLayerAction {
  QUuid platform, layer;
  vns::KvPropletData properties;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Cuts the working layer's baseplate down around its models, or makes it whole again.
struct CCropBaseplateAction {
  QUuid platform;
  bool crop;

  QString Describe() const;
  void Execute(CVNBState&) const;
};
