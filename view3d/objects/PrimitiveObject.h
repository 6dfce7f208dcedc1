#pragma once

#include "foundation/shapes/Primitive.h"
#include "view3d/objects/TriangulationObject.h"

/// Shows one of the primitive shapes, with sharp edges where it has them. The triangulation is stored with it.
class KvPrimitiveObject : public KvTriangulationObject {
 public:
  using EPrimitiveType = Geometry::EPrimitiveType;

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvPrimitiveObject();  ///< without a shape
  explicit KvPrimitiveObject(EPrimitiveType type);
  KvPrimitiveObject(EPrimitiveType type, const Geometry::KvPrimitiveConfiguration& configuration);

  /// The usual form of the shape. Unlike MakePrimitive's, cylinders are centred on the origin, the cone stands on z = 0
  /// and is 3 high, the square is [-0.5, 0.5]², and the wire box is drawn as a wire frame. The torus has no such form.
  /// False when there is none: the type is kept even then, and the old shape stays.
  bool SetPrimitiveType(EPrimitiveType type);
  /// The shape as MakePrimitive makes it. False, and nothing changes, when that is empty.
  bool SetPrimitiveType(EPrimitiveType type, const Geometry::KvPrimitiveConfiguration& configuration);
  EPrimitiveType GetPrimitiveType() const { return type_; }

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  bool setShape(EPrimitiveType type, Geometry::CTriangulation shape);

  EPrimitiveType type_ = EPrimitiveType::Arrow;
};
