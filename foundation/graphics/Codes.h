#pragma once

#include <cstdint>

/// The numbers of the device layer. Many are stored in scenes; none is a graphics system's own.
namespace Graphics {

/// Texels of textures and render targets. `Color` is the program's one pixel form, 0xAARRGGBB.
enum class EFormat : uint32_t {
  Color = 0,
  ColorOpaque = 1,  // the same without alpha, which reads 1
  ColorTarget = 2,  // the same as Color
  RGBA16F = 6,      // for sums above 1
  R16F = 7,
  RG16F = 8,
  RG32F = 10,
  R32F = 11,
  RG8 = 14,
  R8 = 15,
};

/// Bytes of one texel; 0 for a number that is no format.
uint32_t GetTexelSize(EFormat format);

enum class EDepthFormat : uint32_t { Depth32F = 3, Depth24Stencil8 = 4, Depth32FStencil8 = 5 };
enum class EImageFileFormat : uint32_t { Bmp = 0, Jpeg = 1, Png = 3 };
enum class EIndexFormat : uint32_t { UInt16 = 1, UInt32 = 2 };
enum class ETopology : uint32_t { Points = 0, Triangles = 1, TriangleStrip = 2, Lines = 3, LineStrip = 4 };

/// How a buffer is mapped for writing: all of it, its old content being lost, or some bytes while the others stay.
enum class EMap : uint32_t { WriteAll = 3, WriteSome = 4 };

enum class EClear : uint32_t { Depth = 0, Stencil = 1, DepthAndStencil = 2 };

enum class EFillMode : uint32_t { Solid = 1, Wireframe = 2 };
enum class ECullMode : uint32_t { None = 1, Front = 2, Back = 3 };

enum class EComparisonFunction : uint32_t {
  Never = 1,
  Less = 2,
  Equal = 3,
  LessEqual = 4,
  Greater = 5,
  NotEqual = 6,
  GreaterEqual = 7,
  Always = 8,
};

enum class EStencilOperation : uint32_t {
  Keep = 1,
  Zero = 2,
  Replace = 3,
  IncrementSaturated = 4,
  DecrementSaturated = 5,
  Invert = 6,
  Increment = 7,  // wraps around
  Decrement = 8,
};

enum class EBlend : uint32_t {
  Zero = 1,
  One = 2,
  SourceColor = 3,
  InverseSourceColor = 4,
  SourceAlpha = 5,
  InverseSourceAlpha = 6,
  DestinationAlpha = 7,
  InverseDestinationAlpha = 8,
  DestinationColor = 9,
  InverseDestinationColor = 10,
  SourceAlphaSaturated = 11,
};

enum class EBlendOp : uint32_t { Add = 1, Subtract = 2, ReverseSubtract = 3, Minimum = 4, Maximum = 5 };

enum class ETextureFilter : uint32_t { Point = 1, Linear = 2 };
enum class ETextureWrapMode : uint32_t { Clamp = 0, Repeat = 1, Border = 2, BorderMirrored = 3 };

/// The transformations that a device keeps (world, view, projection) and those that follow from them.
enum class ETransform : uint32_t {
  World = 0,
  WorldInverseTranspose = 1,
  WorldView = 2,
  WorldViewInverseTranspose = 3,
  WorldViewProjection = 4,
  View = 5,
  ViewProjection = 7,
  ViewProjectionInverseTranspose = 8,
  Projection = 9,
};

}  // namespace Graphics
