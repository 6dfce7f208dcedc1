#include "view3d/tools/AnimationBase.h"

const CbRTTI KvAnimationBase::RTTI{"KvAnimationBase"};
