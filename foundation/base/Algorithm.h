#pragma once

#include "foundation/base/RTTI.h"

/// A computation as an object: the caller sets its inputs and outputs, then calls Compute.
///
/// A derived class says in checkPreConditions which inputs it needs, and does its work in compute. Nothing is cached:
/// every Compute does all of the work.
class KvAlgorithm : public IObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// False when a precondition does not hold, in which case nothing was done, or when the result is not usable.
  /// Exceptions of the computation reach the caller.
  bool Compute();

 protected:
  virtual bool checkPreConditions() const { return true; }
  virtual void compute() = 0;
  virtual bool checkPostConditions() const { return true; }
};

/// Model processing: makes a new result from its input.
class KvMpAlgorithm : public KvAlgorithm {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }
};

/// A feature tool: changes the data that it is given.
class KvFtAlgorithm : public KvAlgorithm {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }
};
