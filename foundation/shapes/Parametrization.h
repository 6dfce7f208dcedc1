#pragma once

#include <cstdint>

#include "foundation/shapes/Triangulation.h"

namespace Geometry::Attributes {
inline const CAttributeId<CbVector2f> Parameters{EDomain::Vertex, "parameters", {}, true};
/// One pair for each corner.
inline const CAttributeId<CTriangulation::CornerParameters> TriangleParameters{
    EDomain::Triangle, "triangleParameters", {}, true};
}  // namespace Geometry::Attributes

/// Says what the pairs (u, v) of the attribute "parameters" mean on a surface that closes on itself: along a seam, one
/// place has two pairs.
class KvParametrizationBase {
 public:
  enum class EClass : uint32_t {
    OffSeam = 0,
    FirstSeam = 2,   ///< u is the first seam value; across the seam it is the second, with the same v
    SecondSeam = 3,  ///< the other way round
    TwinSeam = 4,    ///< the pair holds on the side of small u, its twin on the other
  };

  virtual ~KvParametrizationBase() = default;

  virtual EClass Classify(CbVector2f parameters) const = 0;
  virtual CbVector2f GetTwin(CbVector2f parameters) const = 0;  ///< the same place from the other side of the seam
  /// The ends of the range of u.
  virtual float GetFirstSeamU() const { return 0; }
  virtual float GetSecondSeamU() const { return 1; }
};

/// u is the part of a full turn about the z axis, from +x towards +y; v runs from 0 to 1 over the height of the mesh.
class KvParametrizationCylindrical : public KvParametrizationBase {
 public:
  /// Gives the mesh this parametrization and writes its parameters. Only a mesh with edges along the seam can be
  /// unfolded: a triangle that crosses the seam spans nearly all of u.
  static void Apply(Geometry::CTriangulation& mesh);

  EClass Classify(CbVector2f parameters) const override;
  CbVector2f GetTwin(CbVector2f parameters) const override { return {1 - parameters.x, parameters.y}; }
};
