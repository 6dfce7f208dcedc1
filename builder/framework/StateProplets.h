#pragma once

#include "builder/framework/PropletSchema.h"
#include "builder/framework/StateClass.h"

namespace ReactiveState {

/// What all property members share, whatever their schema.
class CStatePropletsCore : public CStateCore {
 public:
  const vns::KvPropletData& Get() const { return data_; }
  operator const vns::KvPropletData&() const { return data_; }
  const vns::KvPropletData* operator->() const { return &data_; }
  const vns::KvPropletSchema& GetSchema() const { return *schema_; }

  using CStateCore::IsChanged;
  /// Whether this value is another than in the last update cycle.
  bool IsChanged(QStringView key) const;
  bool IsChanged(std::initializer_list<QStringView> keys) const;  // any of them

  /// For one change: the reference is not to be kept, later writing through it would go unseen.
  vns::KvPropletData& Modify() {
    Invalidate();
    return data_;
  }
  /// Takes over the values that the schema knows, each repaired for itself. All others stay.
  void SetValues(const vns::KvPropletData& values);

 protected:
  CStatePropletsCore(CStateClass* owner, std::unique_ptr<vns::KvPropletSchema> schema, const vns::KvPropletData& data)
      : CStateCore(owner), schema_(std::move(schema)), data_(data) {}
  CStatePropletsCore& operator=(const CStatePropletsCore& other);

  CStateHash hashContent() const override;
  void updateContent() override;
  void clearContent() override;
  void dumpContent(QString& out, const QString& indent) const override;

 private:
  struct SKey {
    CStateHash hash;
    bool isChanged = true;
  };

  const std::unique_ptr<vns::KvPropletSchema> schema_;
  vns::KvPropletData data_;
  std::map<QString, SKey, std::less<>> keys_;
};

/// Properties as a member of a state class, from the start with the schema's defaults. Read like their data, written
/// through `Modify` and `SetValues`:
///
///     CStateProplets<CLayerPropertiesSchema> Properties{this};
///     ...
///     float thickness = layer.Properties->Get(VNB::LayerProperties::Baseplate::Thickness);
///     layer.Properties.Modify().Set(VNB::LayerProperties::Baseplate::Thickness, 1.5f);
template <class Schema>
class CStateProplets : public CStatePropletsCore {
 public:
  explicit CStateProplets(CStateClass* owner)
      : CStatePropletsCore(owner, std::make_unique<Schema>(getPrototype().schema), getPrototype().defaults) {}
  CStateProplets& operator=(const CStateProplets&) = default;
  CStateProplets& operator=(const vns::KvPropletData& data) {
    Modify() = data;
    return *this;
  }

 private:
  /// Copying is several times as fast as building, and there are thousands of models.
  struct SPrototype {
    SPrototype() { schema.WriteDefaults(defaults); }
    Schema schema;
    vns::KvPropletData defaults;
  };
  static const SPrototype& getPrototype() {
    static const SPrototype prototype;
    return prototype;
  }
};

}  // namespace ReactiveState

using ReactiveState::CStateProplets;
using ReactiveState::CStatePropletsCore;
