#pragma once

#include <QString>

/// How a scene talks to the operator. This base is the silent one.
struct IMessageDisplayer {
  virtual ~IMessageDisplayer() = default;
  virtual int Show(const QString& /*text*/) { return 0; }
};
