#pragma once

#include <QDialog>
#include <functional>
#include <vector>

#include "builder/framework/StateManager.h"
#include "foundation/base/Help.h"

namespace ReactiveMFC {

/// The directions in which the operator may size a window.
enum class EResize { None, Width, Height, Both };

/// A modal window that edits one or more states of its own. Sheets with pages are `CPropertySheet`.
///
///     COpenJobDialog::COpenJobDialog() : CDialog({.Caption = "Open Job", .Size = {240, 0}}) {
///       CForm form(this, job_);  // CStateManager<CJob>& job_ = EditCopy("VNBuilder.OpenJob", CJob());
///       form.Add("Select a modeling job to open:", new CBrowseCtrl({}), &CJob::Reference, &CJob::SetReference,
///                &CJob::ReferenceValidation);
///       form.AddButtons(MakeButtons("Open"));
///     }
///
/// It cannot be confirmed while an enabled control shows an error. Confirming first takes in what has just been typed,
/// so nothing is lost when Enter follows at once.
class CDialog : public QDialog {
 public:
  struct Settings {
    QString Caption;
    QString Icon = "Application";  // see Icons.h
    EHelpTopic HelpId = EHelpTopic::Index;
    QSize Size;  // at first and at least, in dialog units (see `MapDialogUnits`); 0: as its layout needs it
    EResize ResizeMode = EResize::None;
    bool HasSystemMenu = true;  // and a close box
    bool IsAppWindow = false;
    bool TakesScans = false;  // in barcode mode they wait for its end otherwise
  };
  explicit CDialog(const Settings& settings);
  ~CDialog() override;

  /// Returns whether it was confirmed. Without a parent it opens above the active window.
  bool DoModal(QWidget* parent = nullptr);

  /// A copy of the state for the controls of this dialog, which runs its update cycles. It lives longer than they do.
  template <class TState>
  CStateManager<TState>& EditCopy(const QString& managerName, const TState& state) {
    auto manager = std::make_unique<CStateManager<TState>>(managerName, ReactiveState::Clone(state));
    CStateManager<TState>& edited = *manager;
    ownManagers_.push_back(std::move(manager));
    UpdateWhileActive(edited);
    return edited;
  }
  /// For states that others own.
  void UpdateWhileActive(CStateManagerCore& manager) { managers_.push_back(&manager); }

  bool TakesScans() const { return settings_.TakesScans; }

  /// Whether it may be confirmed. By default: no enabled control shows an error.
  virtual bool IsValid() const;
  /// The buttons that confirm the dialog, enabled while it is valid, and cancel it; an empty text leaves one out. For
  /// `CFormLayout::AddButtons`.
  std::vector<QWidget*> MakeButtons(const QString& okText = "OK", const QString& cancelText = "Cancel");

  /// Takes in what has just been typed and brings everything up to date. The idle loop does it all the time. True: some
  /// actions still wait.
  bool UpdateNow();

  void accept() override;
  void setVisible(bool isVisible) override;

 protected:
  /// Runs before the operator sees the dialog for the first time.
  virtual void Prepare();
  /// Whether the operator may go on from here; shows what is wrong if not.
  virtual bool canConfirm();
  virtual EHelpTopic getHelpId() const { return settings_.HelpId; }
  void ShowHelp() const;

  bool event(QEvent*) override;
  void keyPressEvent(QKeyEvent*) override;

 private:
  void fitSize();

  const Settings settings_;
  std::vector<std::unique_ptr<CStateManagerCore>> ownManagers_;
  std::vector<CStateManagerCore*> managers_;
  QWidget* ok_ = nullptr;
  bool isPlaced_ = false;
};

/// What a dialog may take of the screen without being asked to; the rest is for its frame.
QSize GetLargestDialogSize(const QWidget& window);

/// Shows the first error in the window: the control gets the focus and says what is wrong. False when there is none.
bool ShowError(QWidget& window);

/// What the Help buttons and F1 do: the program opens the page of this topic.
void SetHelp(std::function<void(EHelpTopic)> showHelp);
void ShowHelpOn(EHelpTopic topic);

}  // namespace ReactiveMFC
