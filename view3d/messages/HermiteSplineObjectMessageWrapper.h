#pragma once

#include "view3d/messages/PolylineObjectMessageWrapper.h"

class KvHermiteSplineObject;

/// Stands for the spline object over a node, on another thread.
class KvHermiteSplineObjectMessageWrapper : public KvPolylineObjectMessageWrapper {
 public:
  static const CbRTTI RTTI;

  using KvPolylineObjectMessageWrapper::KvPolylineObjectMessageWrapper;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// As KvGroupObjectMessageWrapper::Create; false also when the node holds no spline.
  bool Create(const KvNodePtr& father) const;
  /// As that of the base class, for a spline object only. A node without a manager is served, too.
  bool RunLocking(FunctionT<KvHermiteSplineObject> function, bool wait = true) const;
};

namespace KvMessageHermiteSplineObjectFunctions = KvMessageSceneObjectFunctions;
