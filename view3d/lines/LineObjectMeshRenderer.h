#pragma once

#include <vector>

#include "foundation/base/Color.h"
#include "foundation/math/Vector.h"
#include "view3d/mesh/MeshBuffers.h"

class KvLineObject;
class KvPolyline3D;

/// Turns the polyline of a line object into a mesh and draws it. Each renderer has a shader of its own, which it puts
/// into the object's material while the object is drawn.
class KvLineObjectMeshRenderer {
 public:
  struct SHighlightRegion {
    float from, to;      ///< places on the line: its length up to there
    uint32_t attribute;  ///< of the segments in between
  };
  struct SHighlightDot {
    float parameter;
    CbVector3f position;
    float size = 1;
    KvColorRGBA color = KvColorRGBA::c_WHITE;
  };

  explicit KvLineObjectMeshRenderer(KvLineObject& line) : line_(line) {}
  virtual ~KvLineObjectMeshRenderer() = default;
  KvLineObjectMeshRenderer(const KvLineObjectMeshRenderer&) = delete;
  KvLineObjectMeshRenderer& operator=(const KvLineObjectMeshRenderer&) = delete;

  KvLineObject& GetLineObject() const { return line_; }
  bool HasVertexColors() const { return hasVertexColors_; }

  /// For polylines of two vertices and more.
  virtual void Init(Graphics::CDevice& device, const KvPolyline3D& polyline,
                    const std::vector<SHighlightRegion>& regions, const std::vector<SHighlightDot>& dots) = 0;
  virtual void OnBeforeDraw(Graphics::CDevice& device, bool transparentPass) = 0;
  virtual void OnAfterDraw(Graphics::CDevice& device, bool transparentPass) = 0;
  void DrawGeometry(Graphics::CDevice& device, uint32_t attribute) const;

 protected:
  struct SLineData {
    struct SVertex {
      CbVector3f position;
      float parameter;  // length of the line up to here
    };

    uint32_t GetSegmentCount() const;

    std::vector<SVertex> vertices;
    std::vector<KvColorRGBA> colors;  // one per vertex or none
    bool isClosed = false;
  };

  /// Gives each triangle the attribute of its segment's region, 0 outside of all. The ranges are the segments'
  /// triangles.
  void initAttributes(KvMesh& mesh, const SLineData& line, const std::vector<SHighlightRegion>& regions,
                      const std::vector<KvMeshRange>& ranges) const;
  void upload(Graphics::CDevice& device, const KvMesh& mesh);

 private:
  KvLineObject& line_;
  KvMeshDeviceBuffers buffers_;
  bool hasVertexColors_ = false;
};
