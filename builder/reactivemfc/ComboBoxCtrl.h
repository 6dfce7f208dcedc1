#pragma once

#include <QComboBox>
#include <QStringList>
#include <QWheelEvent>

#include "builder/reactivemfc/StateControl.h"

namespace ReactiveMFC {

/// Chooses one of several texts. A value that is not among them is shown greyed and keeps standing there when the texts
/// are replaced.
///
/// A choice may rebuild a whole platform, so only one that is confirmed in the open list counts. Down, Space and F4
/// open it; other keys and the wheel leave a closed box alone.
class CComboBoxCtrl : public TStateControl<QComboBox> {
 public:
  struct Settings {
    QStringList Items;
    bool Sorted = true;
    bool ReadOnly = false;
  };
  explicit CComboBoxCtrl(const Settings& settings);
  CComboBoxCtrl() : CComboBoxCtrl(Settings()) {}

  static constexpr bool c_isChoice = true;
  /// False, and the text unchanged, when nothing is chosen.
  bool GetValue(QString& value) const;
  void SetValue(const QString& value);
  /// An enumeration or index stands for the text at its place in `Items` or `SetItems`; too large is the last one.
  template <class T>
    requires std::is_enum_v<T> || std::is_same_v<T, int>
  bool GetValue(T& value) const {
    const int index = getItemIndex();
    if (index >= 0) value = static_cast<T>(index);
    return index >= 0;
  }
  template <class T>
    requires std::is_enum_v<T> || std::is_same_v<T, int>
  void SetValue(T value) {
    setItemIndex(static_cast<int>(value));
  }

  /// Replaces the texts and keeps the value.
  void SetItems(const QStringList& items);
  /// The texts follow a state: a function of its root gives them.
  template <class TRoot, class TItems>
  CComboBoxCtrl* BindItems(CStateManager<TRoot>& manager, TItems items) {
    Keep(Items,
         manager.Subscribe([items](const TRoot& root) { return HashValue(QStringList(std::invoke(items, root))); },
                           [this, items](const TRoot& root) { SetItems(std::invoke(items, root)); }));
    return this;
  }
  void ResetContent();
  void SetReadOnly(bool isReadOnly) { setEnabled(!isReadOnly); }

 protected:
  QPalette::ColorRole getBackgroundRole() const override { return QPalette::Button; }
  void keyPressEvent(QKeyEvent*) override;
  void wheelEvent(QWheelEvent* event) override { event->ignore(); }

 private:
  int getItemIndex() const;
  void setItemIndex(int index);

  const bool isSorted_;
  QString value_;
  QStringList items_;
};

/// Makes the list that drops down wide enough for what stands behind a tab, too, which Qt does not measure.
void FitListToEntries(QComboBox& box);

}  // namespace ReactiveMFC
