#pragma once

#include <algorithm>
#include <cstdint>
#include <iosfwd>
#include <limits>
#include <memory>
#include <vector>

#include "foundation/base/Observable.h"
#include "foundation/base/RTTI.h"
#include "view3d/scenegraph/PickOptions.h"

class KvSceneObject;
class KvSceneObjectList;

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

  void Update(KvObservable&, EMessage message, void* data) override;

 private:
  bool hit_ = false;
  bool clippedOff_ = false;
  KvSceneObject* object_ = nullptr;
  float distance_ = std::numeric_limits<float>::max();
  uint32_t attribute_ = 0;
};

/// Which pick results count. Without any setting: hits on visible, pickable objects.
class KvPickInfoQuery {
 public:
  enum EFilterFlags : uint32_t { FrontFaces = 1, BackFaces = 2 };  ///< only these; both together let nothing pass

  KvPickInfoQuery() = default;
  explicit KvPickInfoQuery(const SPickFilter& filter) : filter_(filter) {}

  void SetIgnorePickability(bool ignore) { filter_.ignorePickability = ignore; }
  bool IsIgnorePickability() const { return filter_.ignorePickability; }
  void SetIgnoreVisibility(bool ignore) { filter_.ignoreVisibility = ignore; }
  bool IsIgnoreVisibility() const { return filter_.ignoreVisibility; }
  void SetFilterObject(const KvSceneObject* object) { filter_.object = object; }
  const KvSceneObject* GetFilterObject() const { return filter_.object; }
  void SetFilterRTTI(const CbRTTI* type) { filter_.type = type; }
  const CbRTTI* GetFilterRTTI() const { return filter_.type; }
  void SetFilterFlags(uint32_t flags, bool set) {
    filter_.flags = set ? filter_.flags | flags : filter_.flags & ~flags;
  }
  uint32_t GetFilterFlags() const { return filter_.flags; }
  /// Only objects of the list and of groups in it, at any depth. The list must outlive the query.
  void SetSceneObjectList(const KvSceneObjectList* objects) { filter_.objects = objects; }
  const KvSceneObjectList* GetSceneObjectList() const { return filter_.objects; }
  void Reset() { filter_ = {}; }

  bool IsSelecting(const KvPickInfo& info) const;

 private:
  SPickFilter filter_;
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
