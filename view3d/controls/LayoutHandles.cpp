#include "view3d/controls/LayoutHandles.h"

const CbRTTI KvLayoutComponentHandle::RTTI{"KvLayoutComponentHandle"};
const CbRTTI KvLayoutBoxHandle::RTTI{"KvLayoutBoxHandle"};
const CbRTTI KvLayoutControlHandle::RTTI{"KvLayoutControlHandle"};
const CbRTTI KvLayoutStaticHandle::RTTI{"KvLayoutStaticHandle"};
const CbRTTI KvLayoutButtonHandle::RTTI{"KvLayoutButtonHandle"};
const CbRTTI KvLayoutCheckBoxButtonHandle::RTTI{"KvLayoutCheckBoxButtonHandle"};
const CbRTTI KvLayoutRadioButtonHandle::RTTI{"KvLayoutRadioButtonHandle"};
const CbRTTI KvLayoutSliderHandle::RTTI{"KvLayoutSliderHandle"};
