#include "view3d/offscreen/ShadowMapProperty.h"

const CbRTTI KvShadowMapPropertyBase::RTTI{"KvShadowMapPropertyBase",
                                           {&KvPropertyPhong::RTTI},
                                           CreateObject<KvShadowMapPropertyBase>,
                                           CloneObject<KvShadowMapPropertyBase>};
