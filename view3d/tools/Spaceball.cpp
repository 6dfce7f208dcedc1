#include "view3d/tools/Spaceball.h"

namespace {
float userScalingFactor = 1;
}

void KvSpaceball::SetUserScalingFactor(float factor) {
  if (factor > 0) userScalingFactor = factor;
}

float KvSpaceball::GetUserScalingFactor() { return userScalingFactor; }
