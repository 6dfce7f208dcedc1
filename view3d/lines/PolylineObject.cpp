#include "view3d/lines/PolylineObject.h"

#include <ostream>

#include "foundation/base/StreamBinary.h"
#include "view3d/scenegraph/StoredMembers.h"

const CbRTTI KvPolylineObject::RTTI{"KvPolylineObject", {&KvLineObject::RTTI}, CreateObject<KvPolylineObject>};

KvPolylineObject::KvPolylineObject() : KvPolylineObject(std::make_shared<KvPolyline3D>()) {}

KvPolylineObject::KvPolylineObject(std::shared_ptr<KvPolyline3D> polyline) : KvDataInterface(std::move(polyline)) {
  SetName("polyline object");
}

KvPolylineObject::KvPolylineObject(KvNodePtr node) : KvDataInterface(std::move(node)) { SetName("polyline object"); }

bool KvPolylineObject::initPolylineData(KvPolyline3D& polyline, std::vector<KvPolylineVertex*>& sourceVertices) {
  const auto source = GetScopedAccessRead(ELockingMethod::TryOnce);
  if (source) copyPolyline(*source, polyline, sourceVertices);
  return source != nullptr;
}

void KvPolylineObject::ComputeBoundingBox() {
  if (const auto polyline = GetScopedAccessRead(ELockingMethod::TryOnce))
    setBoundingBox(polyline->ComputeBoundingBox());
}

void KvPolylineObject::ComputeBoundingSphere() {
  if (const auto polyline = GetScopedAccessRead(ELockingMethod::TryOnce))
    setBoundingSphere(polyline->ComputeBoundingSphere());
}

void KvPolylineObject::Dump(std::ostream& stream, uint32_t depth) const {
  const std::shared_ptr<const KvPolyline3D> polyline = GetScopedAccessRead(ELockingMethod::TryOnce);
  if (!polyline) return;
  KvLineObject::Dump(stream, depth);
  stream << getIndent(depth) << "    Knoten:     " << polyline->GetVertexCount() << " ("
         << (polyline->IsClosed() ? "geschlossen" : "offen") << ")\n";
}

void KvPolylineObject::Serialize(CbStreamWriteBinary& stream) const {
  const std::shared_ptr<const KvPolyline3D> polyline = GetScopedAccessRead(ELockingMethod::TryOnce);
  if (!polyline) throw CbException("A line object without a polyline cannot be stored.");
  stream.WriteVersion(1);
  KvLineObject::Serialize(stream);
  WriteClassName(stream, *polyline);
  polyline->Serialize(stream);
}

void KvPolylineObject::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(1);
  KvLineObject::Serialize(stream);
  std::shared_ptr<KvPolyline3D> polyline = CreateByName<KvPolyline3D>(stream.Read<std::string>());
  polyline->Serialize(stream);
  SetData(std::move(polyline));
}
