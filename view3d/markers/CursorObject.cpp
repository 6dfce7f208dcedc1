#include "view3d/markers/CursorObject.h"

const CbRTTI KvCursorObject::RTTI{"KvCursorObject", {&KvPrimitiveObject::RTTI}, CreateObject<KvCursorObject>};

KvCursorObject::KvCursorObject() : KvPrimitiveObject(EPrimitiveType::Sphere) { SetName("cursor object"); }
