#include "view3d/markers/MarkerLine.h"

#include <algorithm>
#include <memory>

#include "foundation/shapes/Polyline3D.h"
#include "view3d/markers/MarkerProperties.h"

KvMarkerLine::KvMarkerLine(KvColorRGBA color) {
  SetPickable(false);
  SetLineWidth(1);
  GetPhongProperty(*this).SetColorDiffuse(color);
}

void KvMarkerLine::Place(Graphics::CDevice& device, const std::vector<CbVector3f>& points) {
  const std::shared_ptr<KvPolyline3D> polyline = GetScopedAccessWrite();
  if (!GetForceInit() && std::ranges::equal(polyline->GetVertices(), points, {}, &KvPolylineVertex::position)) return;
  polyline->RemoveAllVertices();
  for (const CbVector3f& point : points) polyline->AppendVertexTail(point);
  Init(device);
}
