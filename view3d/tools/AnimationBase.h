#pragma once

#include "foundation/base/Observable.h"
#include "foundation/base/RTTI.h"

/// An animation that is played in one go, where a KvAnimatedObject is stepped from outside.
class KvAnimationBase : public KvObservable, public IObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// For derived classes that can be started and stopped; here they do nothing.
  virtual bool Play() { return true; }
  virtual void Pause() {}
  virtual void Stop() {}

 protected:
  virtual bool runAnimation() = 0;  ///< plays it to its end; false when that failed
  void notify() { NotifyObservers(EMessage::Changed); }
};
