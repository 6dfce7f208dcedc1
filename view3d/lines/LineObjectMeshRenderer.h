#pragma once

#include <optional>
#include <vector>

#include "foundation/base/Color.h"
#include "foundation/math/Vector.h"
#include "view3d/mesh/MeshBuffers.h"
#include "view3d/render/Material.h"

class KvDepthMultipliers;
class KvEffect;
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
  /// Puts the renderer's effect into the object's current material, until OnAfterDraw.
  virtual void OnBeforeDraw() = 0;
  void OnAfterDraw();
  void DrawGeometry(Graphics::CDevice& device, uint32_t attribute) const;
  /// After the line, in its space. Here: none are drawn.
  virtual void DrawDots(Graphics::CDevice&, bool /*transparentPass*/) {}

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

  /// With a shortest segment, vertices that are no farther than that from the one before are left out, but for the end
  /// of an open line. Parameters stay those of the whole line.
  static SLineData extractLineData(const KvPolyline3D& polyline, std::optional<float> shortestSegment = {});
  /// False for the gaps of a dashed line.
  bool isShown(uint32_t segment) const;
  /// Gives each triangle the attribute of its segment's region, 0 outside of all. The ranges are the segments'
  /// triangles.
  void initAttributes(KvMesh& mesh, const SLineData& line, const std::vector<SHighlightRegion>& regions,
                      const std::vector<KvMeshRange>& ranges) const;
  void upload(Graphics::CDevice& device, const KvMesh& mesh);
  /// For OnBeforeDraw; the multipliers are those of the effect.
  void useEffect(KvEffect& effect, KvDepthMultipliers& multipliers);

 private:
  KvLineObject& line_;
  KvMeshDeviceBuffers buffers_;
  bool hasVertexColors_ = false;
  KvMaterial savedMaterial_;
};
