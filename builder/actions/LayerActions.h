#pragma once

#include <QUuid>

#include "builder/framework/PropletData.h"

class CVNBState;

struct CAddLayerAction {
  QUuid platform;
  int index;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// The layer's models stay where they are, but stand on no layer.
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
