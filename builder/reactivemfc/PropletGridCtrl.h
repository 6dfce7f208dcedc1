#pragma once

#include <QLabel>
#include <functional>
#include <memory>
#include <vector>

#include "builder/framework/StateProplets.h"
#include "builder/reactivemfc/PropletGridProperty.h"
#include "builder/reactivemfc/StateControl.h"

namespace ReactiveMFC {

class CPropletGridView;

/// Two lines that describe the current row of a property grid, or say what is wrong with the typed text.
class CPropletDescriptionCtrl : public TStateControl<QLabel> {
 public:
  CPropletDescriptionCtrl();
  void SetValue(const CStateValidation& text);

 protected:
  QPalette::ColorRole getBackgroundRole() const override { return QPalette::Window; }
};

/// The property grid: the elements of a schema as rows, with the values of one object or of several at once.
///
///     form.Add("Settings:", (new CPropletGridCtrl)->Bind(preferences, &CPreferences::ColorSettings));
///
/// It never writes into the objects. Edits collect until the owner takes them with `GetValue`; `OnEdit` tells him at
/// once, and he must not destroy the grid in there. Values outside an element's limits come as they were typed.
class CPropletGridCtrl : public TStateControl<QWidget> {
 public:
  using Keys = std::vector<QStringView>;
  struct Settings {
    bool ReadOnly = false;
    std::shared_ptr<IPropletGridAppearanceManager> AppearanceManager =
        std::make_shared<CPropletGridAppearanceManager>();
    CPropletDescriptionCtrl* Description = nullptr;  ///< one that several grids share; null: its own, below the rows
  };
  explicit CPropletGridCtrl(const Settings& settings);
  CPropletGridCtrl() : CPropletGridCtrl(Settings()) {}
  ~CPropletGridCtrl() override;

  // A refresh shows the objects' values and forgets the edits that were not taken. The rows are made anew only for
  // another schema object. Then the keys say which of its top-level elements are shown; without keys, all.
  // An open editor keeps its text unless its row has changed. Throws `CbException` for an unknown kind of element.
  void SetValues(const KvPropletSchema& schema, const Keys& keys, const PropletDataList& objects);
  void SetValue(const KvPropletSchema& schema, const Keys& keys, const KvPropletData& object) {
    SetValues(schema, keys, {&object});
  }
  void SetSchemaAndData(const KvPropletSchema& schema, const PropletDataList& objects) {
    SetValues(schema, {}, objects);
  }
  void SetSchema(const KvPropletSchema& schema, const KvPropletData& object) { SetValues(schema, {}, {&object}); }
  void Clear();
  /// Rows that were disabled by it come back with the next refresh.
  void SetReadOnly(bool isReadOnly);

  /// Hands over the keys that were edited since the last call. False: none.
  bool GetValue(KvPropletData& edits);
  void FinishEdit() override;
  /// For a grid that shows now these objects and now those, before each refresh: who they are, and who gets their
  /// edits. What was begun for other objects never reaches these.
  void SetTargets(const CStateHash& identity, std::function<void(const KvPropletData& edits)> receive);

  /// Shows properties of a state, a member or a `Via`, and merges the edits into them.
  template <class TRoot, class TProperties>
  CPropletGridCtrl* Bind(CStateManager<TRoot>& manager, TProperties properties, Keys keys = {}) {
    SetTargets({}, [&manager, properties](const KvPropletData& edits) {
      manager.DispatchFunction([properties, edits](TRoot& root) { std::invoke(properties, root).SetValues(edits); });
    });
    Keep(Value, manager.Subscribe([properties](const TRoot& root) { return &std::invoke(properties, root); },
                                  [this, properties, keys](const TRoot& root) {
                                    const CStatePropletsCore& shown = std::invoke(properties, root);
                                    SetValue(shown.GetSchema(), keys, shown);
                                  }));
    return this;
  }

  CPropletGridView& View() const { return *view_; }

 protected:
  void resizeEvent(QResizeEvent*) override;

 private:
  void onPropertyChanged(const CPropletGridProperty& property);
  void updateAppearance(CPropletGridProperty& property) const;

  const std::shared_ptr<IPropletGridAppearanceManager> appearanceManager_;
  CPropletGridView* const view_;
  std::shared_ptr<const KvPropletSchemaGroup> root_;  // keeps the elements of the rows alive
  KvPropletData pendingEdits_;
  CStateHash targets_;
  bool isReadOnly_ = false;
};

}  // namespace ReactiveMFC
