#include "view3d/render/EffectResource.h"

#include <map>

std::string_view GetEffectFileName(EEffectResource resource) {
  static const std::map<EEffectResource, std::string_view> c_names = {
      {EEffectResource::Phong, "phong"},
      {EEffectResource::NormalMap, "normal_map"},
      {EEffectResource::NormalMapTangentSpace, "normal_map_tangent_space"},
      {EEffectResource::Distance, "distance"},
      {EEffectResource::Tweening, "tweening"},
      {EEffectResource::Texture2D, "texture_2d"},
      {EEffectResource::Texture3D, "texture_3d"},
      {EEffectResource::ReflectionLines, "reflection_lines"},
      {EEffectResource::CSG, "csg"},
      {EEffectResource::Surfel, "surfel"},
      {EEffectResource::Splat, "splat"},
      {EEffectResource::Undercut, "undercut"},
      {EEffectResource::AmbientOcclusion, "ambient_occlusion"},
      {EEffectResource::ShadowMapClassic, "shadow_map_classic"},
      {EEffectResource::ShadowMapPCF, "shadow_map_pcf"},
      {EEffectResource::ShadowMapVariance, "shadow_map_variance"},
      {EEffectResource::WeightedAverage, "weighted_average"},
      {EEffectResource::DepthPeelingMRT, "peeling_multi_target"},
      {EEffectResource::DepthPeelingSRT, "peeling_single_target"},
      {EEffectResource::LinkedLists, "linked_lists"},
      {EEffectResource::TextureDepth, "texture_depth"},
      {EEffectResource::Metallic, "metallic"},
      {EEffectResource::WideLine, "wide_line"},
      {EEffectResource::Tube, "tube"},
      {EEffectResource::Simple, "simple"},
      {EEffectResource::IntersectionLine, "intersection_line"},
      {EEffectResource::SMAA, "smaa"},
      {EEffectResource::Zoom, "zoom"},
      {EEffectResource::PieTimer, "pie_timer"},
  };
  const auto found = c_names.find(resource);
  return found == c_names.end() ? std::string_view() : found->second;
}
