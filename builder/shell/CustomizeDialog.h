#pragma once

#include <QList>

#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/Dialog.h"
#include "builder/reactivemfc/ListCtrl.h"
#include "builder/shell/Commands.h"

class QToolBar;

/// Lets the operator choose what stands on the tool bars. They follow at once.
class CCustomizeDialog : public ReactiveMFC::CDialog {
 public:
  CCustomizeDialog(CCommands&, const QList<QToolBar*>& bars);

 private:
  void listCommands();
  void putOnBar(ECommand, bool isWanted);

  CCommands& commands_;
  const QList<QToolBar*> bars_;
  ReactiveMFC::CComboBoxCtrl* const bar_;
  ReactiveMFC::CListCtrl* const list_;
};
