#pragma once

#include <cstdint>
#include <string_view>

/// The library's own effects.
enum class EEffectResource : uint32_t {
  Phong = 1001,
  NormalMap = 1010,
  NormalMapTangentSpace = 1011,
  Distance = 1020,
  Tweening = 1030,
  Texture2D = 1040,
  Texture3D = 1050,
  ReflectionLines = 1060,
  CSG = 1070,
  Surfel = 1080,
  Splat = 1081,
  Undercut = 1090,
  AmbientOcclusion = 1092,
  ShadowMapClassic = 1100,
  ShadowMapPCF = 1101,
  ShadowMapVariance = 1102,
  WeightedAverage = 1200,
  DepthPeelingMRT = 1201,
  DepthPeelingSRT = 1202,
  LinkedLists = 1203,
  TextureDepth = 1300,
  Metallic = 1400,
  WideLine = 1500,
  Tube = 1510,
  Simple = 1600,
  IntersectionLine = 1700,
  SMAA = 2000,
  Zoom = 2010,
  PieTimer = 3000,
  None = 0xFFFFFFFF,
};

/// The name of the effect's technique file in view3d/glsl, without ".effect". Empty for an unknown effect.
std::string_view GetEffectFileName(EEffectResource resource);
