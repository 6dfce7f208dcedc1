#pragma once

#include <algorithm>
#include <cstdint>
#include <iosfwd>
#include <limits>
#include <memory>
#include <vector>

#include "foundation/base/Observable.h"
#include "foundation/base/RTTI.h"

class KvPolylineObject;
class KvPolylineVertex;
class KvSceneObject;
class KvSceneObjectList;
class KvTriangulationObject;

/// One scene object that a pick ray met. Forgets the object, and is no hit any more, when the object is destroyed.
class KvPickInfo : public KvObserver, public IObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  bool GetHit() const { return hit_; }
  void SetHit(bool hit) { hit_ = hit; }
  /// The ray met a part of the object that a clip plane cuts away; such a result is no hit.
  bool GetClippedOff() const { return clippedOff_; }
  void SetClippedOff(bool clippedOff) { clippedOff_ = clippedOff; }
  float GetDistance() const { return distance_; }
  void SetDistance(float distance) { distance_ = distance; }
  uint32_t GetAttribute() const { return attribute_; }
  void SetAttribute(uint32_t attribute) { attribute_ = attribute; }
  KvSceneObject* GetSceneObject() const { return object_; }
  void SetSceneObject(KvSceneObject* object);

  virtual void Reset();
  virtual bool IsFrontFace() const { return true; }
  void Dump(std::ostream& stream) const;  ///< nothing for a result that is no hit

  void Update(KvObservable&, int message, void* data) override;

 private:
  bool hit_ = false;
  bool clippedOff_ = false;
  KvSceneObject* object_ = nullptr;
  float distance_ = std::numeric_limits<float>::max();
  uint32_t attribute_ = 0;
};

/// A triangle that was hit, with p = (1 - u - v) p0 + u p1 + v p2.
class KvPickInfoTriangulation : public KvPickInfo {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Index in the triangulation that the object shows, none for meshes without one.
  uint32_t GetTriangle() const { return triangle_; }
  void SetTriangle(uint32_t triangle) { triangle_ = triangle; }
  /// Index in the drawn mesh.
  uint32_t GetTriangleIndex() const { return triangleIndex_; }
  void SetTriangleIndex(uint32_t index) { triangleIndex_ = index; }
  float GetTriangleU() const { return u_; }
  void SetTriangleU(float u) { u_ = u; }
  float GetTriangleV() const { return v_; }
  void SetTriangleV(float v) { v_ = v; }
  void SetFrontFace(bool front) { frontFace_ = front; }
  bool IsFrontFace() const override { return frontFace_; }
  KvTriangulationObject* GetTriangulationObject() const;  ///< null when something else was hit

  void Reset() override;

 private:
  uint32_t triangle_ = 0xFFFFFFFF;
  uint32_t triangleIndex_ = 0xFFFFFFFF;
  float u_ = -1;
  float v_ = -1;
  bool frontFace_ = false;
};

class KvPickInfoPolyline : public KvPickInfo {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The vertex that starts the segment; it belongs to the polyline.
  KvPolylineVertex* GetSegment() const { return segment_; }
  void SetSegment(KvPolylineVertex* segment) { segment_ = segment; }
  uint32_t GetSegmentIndex() const { return segmentIndex_; }
  void SetSegmentIndex(uint32_t index) { segmentIndex_ = index; }
  /// Between ray and line, on the screen.
  float GetPixelDistance() const { return pixelDistance_; }
  void SetPixelDistance(float pixels) { pixelDistance_ = pixels; }
  /// Place along the segment, from 0 to 1.
  float GetSegmentFTime() const { return fTime_; }
  void SetSegmentFTime(float time) { fTime_ = time; }
  KvPolylineObject* GetPolylineObject() const;  ///< null when something else was hit

  void Reset() override;

 private:
  KvPolylineVertex* segment_ = nullptr;
  uint32_t segmentIndex_ = 0xFFFFFFFF;
  float pixelDistance_ = 0;
  float fTime_ = 0;
};

/// Which pick results count. Without any setting: hits on visible, pickable objects.
class KvPickInfoQuery {
 public:
  enum EFilterFlags : uint32_t { FrontFaces = 1, BackFaces = 2 };  ///< only these; both together let nothing pass

  KvPickInfoQuery() = default;
  KvPickInfoQuery(uint32_t flags, bool ignorePickability, bool ignoreVisibility);
  KvPickInfoQuery(const CbRTTI& type, uint32_t flags, bool ignorePickability, bool ignoreVisibility);
  KvPickInfoQuery(const KvSceneObject& object, uint32_t flags, bool ignorePickability, bool ignoreVisibility);

  void SetIgnorePickability(bool ignore) { ignorePickability_ = ignore; }
  bool IsIgnorePickability() const { return ignorePickability_; }
  void SetIgnoreVisibility(bool ignore) { ignoreVisibility_ = ignore; }
  bool IsIgnoreVisibility() const { return ignoreVisibility_; }
  void SetFilterObject(const KvSceneObject* object) { object_ = object; }
  const KvSceneObject* GetFilterObject() const { return object_; }
  void SetFilterRTTI(const CbRTTI* type) { type_ = type; }
  const CbRTTI* GetFilterRTTI() const { return type_; }
  void SetFilterFlags(uint32_t flags, bool set) { flags_ = set ? flags_ | flags : flags_ & ~flags; }
  uint32_t GetFilterFlags() const { return flags_; }
  /// Only objects of the list and of groups in it, at any depth. The list must outlive the query.
  void SetSceneObjectList(const KvSceneObjectList* objects) { objects_ = objects; }
  const KvSceneObjectList* GetSceneObjectList() const { return objects_; }
  void Reset() { *this = {}; }

  bool IsSelecting(const KvPickInfo& info) const;

 private:
  bool ignorePickability_ = false;
  bool ignoreVisibility_ = false;
  const KvSceneObject* object_ = nullptr;
  const CbRTTI* type_ = nullptr;
  uint32_t flags_ = 0;
  const KvSceneObjectList* objects_ = nullptr;
};

/// The results of one pick, owned by the list, in the order in which they were found until somebody sorts them.
///
///     auto& info = list.Append(std::make_unique<KvPickInfoTriangulation>());
///     for (auto& info : list) if (info->GetHit()) ...
class KvPickInfoList {
 public:
  KvPickInfoList() = default;
  KvPickInfoList(const KvPickInfoList& other) { *this = other; }
  KvPickInfoList(KvPickInfoList&&) = default;
  /// Keeps what the list has and appends copies of the other's results.
  KvPickInfoList& operator=(const KvPickInfoList& other);
  KvPickInfoList& operator=(KvPickInfoList&&) = default;

  template <class T>
  T& Append(std::unique_ptr<T> info) {
    T& result = *info;
    infos_.push_back(std::move(info));
    return result;
  }
  /// Destroys the results for which the predicate, called with a const KvPickInfo&, is true.
  template <class Predicate>
  void RemoveIf(Predicate predicate) {
    std::erase_if(infos_, [&](const auto& info) { return predicate(std::as_const(*info)); });
  }
  void Reset() { infos_.clear(); }

  auto begin() { return infos_.begin(); }
  auto end() { return infos_.end(); }
  auto begin() const { return infos_.begin(); }
  auto end() const { return infos_.end(); }
  uint32_t GetCount() const { return static_cast<uint32_t>(infos_.size()); }
  bool IsEmpty() const { return infos_.empty(); }
  KvPickInfo& operator[](size_t index) const { return *infos_[index]; }

  /// Nearest first, by distance plus the object's pick offset; equals keep their order.
  KvPickInfoList& Sort();
  /// Appends copies of the selected results to the target and sorts it. Returns how many results the target has then.
  uint32_t Select(const KvPickInfoQuery& query, KvPickInfoList& target) const;
  /// The first selected result, still owned by the list, or null; returns their number.
  uint32_t SelectOne(const KvPickInfoQuery& query, KvPickInfo*& info) const;

  /// Free for the owner's use: the scene window notes the frame it picked in.
  uint32_t GetStamp() const { return stamp_; }
  void SetStamp(uint32_t stamp) { stamp_ = stamp; }

 private:
  std::vector<std::unique_ptr<KvPickInfo>> infos_;
  uint32_t stamp_ = 0xFFFFFFFF;
};
