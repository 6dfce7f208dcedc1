#include "view3d/effects/PropertyPhongSurfel.h"

const CbRTTI KvPropertyPhongSurfel::RTTI{"KvPropertyPhongSurfel",
                                         {&KvPropertyPhong::RTTI},
                                         CreateObject<KvPropertyPhongSurfel>,
                                         CloneObject<KvPropertyPhongSurfel>};
