#pragma once

#include <map>

#include "view3d/csg/EffectPhongCSG.h"
#include "view3d/scenegraph/GroupObject.h"

/// A group whose triangulation objects are combined into one solid: what is drawn and picked lies inside the
/// uncomplemented members and outside the complemented ones. Glyph objects and all other members are those of a plain
/// group, and so are all until EnableCSG. KvEffectPhongCSG says what the members must be like.
///
/// The effect's lists follow when members come or go, with SetComplemented, and at the initialisation that Update asks
/// for. SetCSGState may count only from the next of these; showing and hiding a member count at once.
class KvCSGProduct : public KvGroupObject {
 public:
  enum class ECSGState : uint32_t {
    Plain = 0,           ///< no part of the product
    Uncomplemented = 1,  ///< what a triangulation object is when it comes
    Complemented = 3,    ///< subtracted
  };
  static constexpr int c_complemented = 2;  ///< the bit of the state that IsComplemented gives and IsAdded takes

  static const CbRTTI RTTI;

  KvCSGProduct();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  void EnableCSG(bool enable) { isEnabled_ = enable; }
  bool IsCSGEnabled() const { return isEnabled_; }
  /// Without it picks meet the members as they are.
  void EnableCSGPicking(bool enable) { isPickingEnabled_ = enable; }
  bool IsCSGPickingEnabled() const { return isPickingEnabled_; }
  /// Invisible members stay in the effect's lists.
  void SetIgnoreVisibiltyOfAddedObject(bool ignore) { ignoresVisibility_ = ignore; }
  KvEffectPhongCSG* GetCSGEffect() { return &effect_; }

  void SetComplemented(KvTriangulationObject& member, bool complemented);
  int IsComplemented(const KvSceneObject& object) const;  ///< c_complemented or 0
  bool IsAdded(const KvSceneObject& object, int complemented) const;
  /// Objects that are no members have no state but Plain.
  void SetCSGState(const KvSceneObject& member, ECSGState state);
  ECSGState GetCSGState(const KvSceneObject& member) const;

  int32_t Init(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  /// Of the product's members only those hits are kept, nearest first, where the ray enters or leaves the solid.
  bool pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits, const SPickOptions& options) override;

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  void onMemberAdded(KvSceneObject& member) override;
  void onMemberRemoved(KvSceneObject& member) override;
  /// Brings the effect's lists into step with the members. Its auxiliary objects stay.
  void applyObjectListChanges();

 private:
  /// Null for members that are no part of the product.
  KvTriangulationObject* asSolid(KvSceneObject* member) const;
  /// The effect's lists leave out the members that were invisible when they were made.
  void takeBackShownMembers();
  void pickSolid(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits, const SPickOptions& options);

  KvEffectPhongCSG effect_;
  std::map<const KvSceneObject*, ECSGState> states_;
  bool isEnabled_ = false;
  bool isPickingEnabled_ = true;
  bool ignoresVisibility_ = false;
};
