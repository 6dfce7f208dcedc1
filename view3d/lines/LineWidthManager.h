#pragma once

#include <vector>

#include "foundation/base/Observable.h"
#include "foundation/base/RTTI.h"
#include "view3d/lines/LineObject.h"

/// Keeps the width multiplier of several lines in step. The lines are borrowed; one that is destroyed drops out.
///
/// Made to observe a scene's BeforeRender, it lets its lines pulse between 1 and 3 instead. All managers share one
/// pulse.
class KvLineWidthManager : public KvObserver, public IObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void AddObject(KvLineObject& line);     ///< it takes the manager's multiplier; twice counts once
  void RemoveObject(KvLineObject& line);  ///< it keeps its last multiplier
  void SetLineWidthMultiplier(float multiplier);
  float GetLineWidthMultiplier() const { return multiplier_; }

  void Update(KvObservable& sender, EMessage message, void* data) override;

 private:
  void apply(float multiplier);

  std::vector<KvLineObject*> lines_;
  float multiplier_ = 1;
};
