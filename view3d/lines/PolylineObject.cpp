#include "view3d/lines/PolylineObject.h"

#include <ostream>
#include <ranges>

#include "foundation/base/StreamBinary.h"
#include "foundation/shapes/ComputeBoundingSphere.h"

const CbRTTI KvPolylineObject::RTTI{"KvPolylineObject", {&KvLineObject::RTTI}, CreateObject<KvPolylineObject>};

KvPolylineObject::KvPolylineObject() : KvPolylineObject(std::make_shared<KvPolyline3D>()) {}

KvPolylineObject::KvPolylineObject(std::shared_ptr<KvPolyline3D> polyline) : KvDataInterface(std::move(polyline)) {
  SetName("polyline object");
}

KvPolylineObject::KvPolylineObject(KvNodePtr node) : KvDataInterface(std::move(node)) { SetName("polyline object"); }

bool KvPolylineObject::initPolylineData(KvPolyline3D& polyline, std::vector<KvPolylineVertex*>& sourceVertices) {
  const std::shared_ptr<KvPolyline3D> source = GetScopedAccessWrite(ELockingMethod::TryOnce);
  if (!source) return false;
  polyline = *source;
  sourceVertices.clear();
  for (KvPolylineVertex& vertex : source->GetVertices()) sourceVertices.push_back(&vertex);
  return true;
}

void KvPolylineObject::ComputeBoundingBox() {
  const std::shared_ptr<const KvPolyline3D> polyline = GetScopedAccessRead(ELockingMethod::TryOnce);
  if (!polyline) return;
  KvBoundingBox3D box;
  for (const KvPolylineVertex& vertex : polyline->GetVertices()) box.Extend(vertex.position);
  setBoundingBox(box);
}

void KvPolylineObject::ComputeBoundingSphere() {
  const std::shared_ptr<const KvPolyline3D> polyline = GetScopedAccessRead(ELockingMethod::TryOnce);
  if (!polyline) return;
  setBoundingSphere(
      Geometry::ComputeBoundingSphere(polyline->GetVertices() | std::views::transform(&KvPolylineVertex::position)));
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
  stream.Write(std::string(polyline->GetRTTI().name));
  polyline->Serialize(stream);
}

void KvPolylineObject::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(1);
  KvLineObject::Serialize(stream);
  std::shared_ptr<KvPolyline3D> polyline = CreateByName<KvPolyline3D>(stream.Read<std::string>());
  polyline->Serialize(stream);
  SetData(std::move(polyline));
}
