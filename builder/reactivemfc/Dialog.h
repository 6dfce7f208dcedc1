#pragma once

#include <QDialog>
#include <functional>
#include <vector>

#include "builder/framework/StateManager.h"

namespace ReactiveMFC {

/// The directions in which the operator may size a window.
enum class EResize { None, Width, Height, Both };

/// A modal window that edits one or more states of its own. Sheets with pages are `CPropertySheet`.
///
/// It cannot be confirmed while an enabled control shows an error. Confirming first takes in what has just been typed,
/// so nothing is lost when Enter follows at once.
class CDialog : public QDialog {
 public:
  struct Settings {
    QString Caption;
    QString Icon = "Application";  // see Icons.h
    int HelpId = 0;
    QSize Size;  // at first and at least, in dialog units (see `MapDialogUnits`); 0: as its layout needs it
    EResize ResizeMode = EResize::None;
    bool HasSystemMenu = true;  // without, only its buttons close it
    bool IsAppWindow = false;
  };
  explicit CDialog(const Settings& settings);

  /// Returns whether it was confirmed. Without a parent it opens above the active window.
  bool DoModal(QWidget* parent = nullptr);

  /// The dialog runs the update cycles of this manager while it is the active one.
  void UpdateWhileActive(CStateManagerCore& manager) { managers_.push_back(&manager); }

  /// Whether it may be confirmed. By default: no enabled control shows an error.
  virtual bool IsValid() const;
  /// Enabled while the dialog is valid; confirms it.
  void SetConfirmingButton(QWidget* button) { confirmingButton_ = button; }

  /// Takes in what has just been typed and brings everything up to date. The idle loop does it all the time. True: some
  /// actions still wait.
  bool UpdateNow();

  void accept() override;

 protected:
  /// Whether the operator may go on from here; shows what is wrong if not.
  virtual bool CanConfirm();
  virtual int GetHelpId() const { return settings_.HelpId; }
  virtual void UpdateControls();
  void ShowHelp() const;

  bool event(QEvent*) override;
  void showEvent(QShowEvent*) override;
  void keyPressEvent(QKeyEvent*) override;

 private:
  void FitSize();

  const Settings settings_;
  std::vector<CStateManagerCore*> managers_;
  QWidget* confirmingButton_ = nullptr;
  bool isPlaced_ = false;
};

/// Shows the first error in the window: the control gets the focus and says what is wrong. False when there is none.
bool ShowError(QWidget& window);

/// What the Help buttons and F1 do: the program opens the page of this topic.
void SetHelp(std::function<void(unsigned topic)> showHelp);

}  // namespace ReactiveMFC

using namespace ReactiveMFC;
