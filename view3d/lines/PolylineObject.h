#pragma once

#include <memory>

#include "foundation/base/DataInterface.h"
#include "view3d/lines/LineObject.h"

/// Shows a polyline that it shares with its owner. After a change of the polyline call Update.
class KvPolylineObject : public KvDataInterface<KvPolyline3D>, public KvLineObject {
 public:
  static const CbRTTI RTTI;

  KvPolylineObject();  ///< with an empty polyline of its own
  explicit KvPolylineObject(std::shared_ptr<KvPolyline3D> polyline);
  explicit KvPolylineObject(KvNodePtr node);

  const CbRTTI& GetRTTI() const override { return RTTI; }
  KvNodePtr GetDataNode() const override { return KvDataInterface::GetDataNode(); }

  void ComputeBoundingBox() override;
  void ComputeBoundingSphere() override;
  void Dump(std::ostream& stream, uint32_t depth) const override;
  /// Throws CbException without a polyline.
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  bool initPolylineData(KvPolyline3D& polyline, std::vector<KvPolylineVertex*>& sourceVertices) override;
};
