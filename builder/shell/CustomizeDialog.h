#pragma once

#include "builder/reactivemfc/CheckBoxCtrl.h"
#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/Dialog.h"
#include "builder/reactivemfc/ListCtrl.h"
#include "builder/shell/Commands.h"

/// Lets the operator choose what stands in the tool bars and menus, and in which order. They follow at once, and the
/// dialog follows what is changed elsewhere, so it can stay open beside the main window.
class CCustomizeDialog : public ReactiveMFC::CDialog {
 public:
  explicit CCustomizeDialog(CCommands& commands);

 private:
  void layOut();
  CCommandHolder& getHolder() const;
  /// The place of the selected entry in the holder's list, or -1.
  int getPlace() const;

  void showCategory();
  void showHolder();
  void enableButtons();

  void addSelectedCommand();
  void insert(ECommand command);
  void remove();
  void move(int step);
  void apply(const CCommandList& list, int selectedPlace);

  CCommands& commands_;
  const std::vector<SCommandGroup> categories_;
  ReactiveMFC::CComboBoxCtrl *const category_, *const holder_;
  ReactiveMFC::CListCtrl *const offered_, *const entries_;
  ReactiveMFC::CCheckBoxCtrl* const textLabels_;
  QWidget *add_ = nullptr, *remove_ = nullptr, *up_ = nullptr, *down_ = nullptr;
  CConnection customized_;
};
