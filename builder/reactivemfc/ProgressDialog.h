#pragma once

#include <map>

#include "builder/framework/Operator.h"
#include "builder/reactivemfc/Dialog.h"

class QProgressBar;
class QPushButton;

namespace ReactiveMFC {

class CStaticCtrl;

/// Shows how far running work is, a row for each. Visible while it has rows.
class CProgressDialog : public CDialog {
 public:
  CProgressDialog(QWidget* parent, const QString& title, std::function<void()> onCancel = {});

  /// Adds the row or changes it. They stand in the order of their ids. The fraction goes from 0 to 1; below 0 it is not
  /// known.
  void SetRow(int id, const QString& caption, double fraction);
  void RemoveRow(int id);
  /// An empty text: it cannot be cancelled now.
  void SetCancellable(bool isCancellable, const QString& text = "Cancel");
  void reject() override;

 private:
  struct SRow {
    CStaticCtrl* caption;
    QProgressBar* bar;
  };
  void layOut();

  std::map<int, SRow> rows_;
  std::function<void()> onCancel_;
  QPushButton* cancel_ = nullptr;
};

/// Asks and informs through windows: `SetOperator(std::make_unique<CWindowOperator>())`.
///
/// Work that runs in `RunBusy` may ask, too; it waits for the answer. The progress dialog appears when the work takes
/// longer than a moment. Keys that are typed meanwhile wait for its end.
class CWindowOperator : public IOperator {
 public:
  EAnswer Ask(EIcon icon, const QString& title, const QString& text, const std::vector<EAnswer>& answers) override;
  bool RunBusy(const QString& title, const std::function<void(CProgress&)>& work) override;
};

/// The control that a key is meant for which is typed now: the one with the focus or, as long as a click waits, the one
/// that it enters. Null when there is none.
QWidget* GetKeyReceiver();

}  // namespace ReactiveMFC
