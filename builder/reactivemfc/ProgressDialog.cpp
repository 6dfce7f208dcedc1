#include "builder/reactivemfc/ProgressDialog.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QPointer>
#include <QProgressBar>
#include <QThread>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <atomic>
#include <mutex>
#include <thread>

#include "builder/reactivemfc/BarcodeReader.h"
#include "builder/reactivemfc/ButtonCtrl.h"
#include "builder/reactivemfc/Desktop.h"
#include "builder/reactivemfc/IdleLoop.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/MessageBoxDialog.h"
#include "builder/reactivemfc/StaticCtrl.h"
#include "foundation/base/Failures.h"

namespace ReactiveMFC {

CProgressDialog::CProgressDialog(QWidget* parent, const QString& title, std::function<void()> onCancel)
    : CDialog({.Caption = title, .Size = {256, 0}, .HasSystemMenu = false}), onCancel_(std::move(onCancel)) {
  if (parent) setParent(parent->window(), windowFlags());
  if (onCancel_) {
    cancel_ = new CButtonCtrl("Cancel", [this] { reject(); });
    cancel_->setAutoDefault(false);  // the Enter of a scanner was meant for another window
  }
  layOut();
}

void CProgressDialog::layOut() {
  if (!layout()) new CLayouter(this);
  CLayouter& layout = static_cast<CLayouter&>(*this->layout());
  layout.Begin().SetMargins(LayoutPageMargins);
  layout.BeginVertical().SetMargins(LayoutSectionSpacing);
  for (const auto& [id, row] : rows_) {
    layout.BeginVertical().SetMargins(LayoutCaptionMargins);
    layout.Add(row.caption).SetMargins(LayoutFieldMargins);
    layout.Add(row.bar).End();
  }
  layout.End();
  if (cancel_) layout.Add(cancel_).SetAlignment(EAlignment::MiddleRight).SetMargins(LayoutButtonMargins);
  setVisible(!rows_.empty());
}

void CProgressDialog::SetRow(int id, const QString& caption, double fraction) {
  if (!rows_.contains(id)) {
    SRow& row = rows_[id];
    row = {new CStaticCtrl, new QProgressBar};
    row.caption->setBuddy(row.bar);
    row.bar->setTextVisible(false);
    row.bar->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    layOut();
  }
  const SRow& row = rows_[id];
  row.caption->SetValue(caption);
  row.bar->setAccessibleName(caption);
  row.bar->setMaximum(fraction < 0 ? 0 : 1000);
  row.bar->setValue(qRound(std::clamp(fraction, 0.0, 1.0) * 1000));
}

void CProgressDialog::RemoveRow(int id) {
  const auto row = rows_.find(id);
  if (row == rows_.end()) return;
  delete row->second.caption;
  delete row->second.bar;
  rows_.erase(row);
  layOut();
}

void CProgressDialog::SetCancellable(bool isCancellable, const QString& text) {
  if (!cancel_) return;
  cancel_->setEnabled(isCancellable && !text.isEmpty());
  if (!text.isEmpty()) cancel_->setText(text);
}

void CProgressDialog::reject() {
  if (!cancel_ || !cancel_->isEnabled()) return;  // goes with the work
  cancel_->setEnabled(false);
  onCancel_();
}

namespace {

/// What work on its thread and the dialog tell each other.
class CSharedProgress : public CProgress {
 public:
  void SetStep(const QString& name, double fraction) override {
    const std::lock_guard lock(mutex_);
    name_ = name;
    fraction_ = fraction;
  }
  bool IsCancelled() const override {
    canBeCancelled = true;  // it asks
    if (isCancelled) hasObeyed = true;
    return isCancelled;
  }
  void SetCancelText(const QString& text) override {
    const std::lock_guard lock(mutex_);
    cancelText_ = text;
  }
  std::tuple<QString, double, QString> GetStep() const {
    const std::lock_guard lock(mutex_);
    return {name_, fraction_, cancelText_};
  }

  mutable std::atomic<bool> canBeCancelled = false, hasObeyed = false;
  std::atomic<bool> isCancelled = false, isFinished = false;

 private:
  mutable std::mutex mutex_;
  QString name_, cancelText_ = "Cancel";
  double fraction_ = -1;
};

/// While work runs: what had the focus when it began, and will have it at the end.
std::optional<QPointer<QWidget>>& FocusBehindWork() {
  static std::optional<QPointer<QWidget>> focus;
  return focus;
}

/// Keeps the operator from all windows but the progress dialog, as long as it lives. A modal dialog would drop what he
/// types, which may be the middle of a barcode; here the keys wait. Without a progress dialog only barcodes do, and
/// what is typed behind a click that waits.
class CInputBarrier : public QObject {
 public:
  explicit CInputBarrier(const QDialog* progress) : progress_(progress) {
    FocusBehindWork() = QApplication::focusWidget();
    qApp->installEventFilter(this);
    CBarcodeReader::GoFirst();
  }
  ~CInputBarrier() override {
    FocusBehindWork().reset();
    // Qt counts its filters while an event passes them. With a gap here, the one that had to wait for this work would
    // get the same key twice, and take it for a later one.
    qApp->removeEventFilter(this);
    CBarcodeReader::GoFirst();  // closes the gap
  }

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override {
    // Windows hand input on to their controls. A question of the work is modal itself.
    if (!receiver->isWindowType() || QApplication::activeModalWidget()) return false;
    auto& window = static_cast<QWindow&>(*receiver);
    const bool isProgress = progress_ && &window == progress_->windowHandle();
    switch (event->type()) {
      case QEvent::ShortcutOverride:
      case QEvent::KeyPress:
      case QEvent::KeyRelease:
        onKey(window, static_cast<QKeyEvent&>(*event));
        return true;
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonDblClick:
      case QEvent::MouseMove:
      case QEvent::MouseButtonRelease:
        if (isProgress) return false;
        PostponeMouse(window, static_cast<const QMouseEvent&>(*event));
        return true;
      case QEvent::Close:  // the window may own the progress dialog
        if (isProgress) return false;
        [[fallthrough]];
      case QEvent::DragEnter:
      case QEvent::DragMove:
      case QEvent::Drop:
        event->ignore();
        return true;
      default:
        return event->isInputEvent() && !isProgress;
    }
  }

 private:
  void onKey(QWindow& window, QKeyEvent& key) {
    key.accept();
    if (!progress_ && !GetClickedField()) return;
    // Some desktops give the progress dialog the focus, though it declines.
    const bool isAstray = progress_ && &window == progress_->windowHandle() && focusWindow_;
    PostponeKey(isAstray ? *focusWindow_ : window, key);
  }

  const QDialog* const progress_;
  const QPointer<QWindow> focusWindow_ = QGuiApplication::focusWindow();
};

thread_local CSharedProgress* t_progress = nullptr;  // on threads of `RunBusy`

bool IsWindowThread() { return QThread::currentThread() == qApp->thread(); }

/// A dialog would drop the keys that are still on their way to the window, and may cut a code in two.
void FinishScan() {
  if (!CBarcodeReader::IsOn() || IsIdlePaused() || QApplication::activeModalWidget()) return;
  const CIdlePause pause;
  const CInputBarrier barrier(nullptr);
  const QDeadlineTimer patience(200);
  QApplication::processEvents();
  while (CBarcodeReader::IsReading() && !patience.hasExpired()) {
    QApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }
}

QWidget* GetWindowToAskAbove() {
  QWidget* const modal = QApplication::activeModalWidget();
  return modal ? modal : QApplication::activeWindow();
}

}  // namespace

QWidget* GetKeyReceiver() {
  // A list of completions hands the keys on.
  if (QWidget* const popup = QApplication::activePopupWidget())
    return popup->focusProxy() ? popup->focusProxy() : popup;
  if (QApplication::activeModalWidget()) return QApplication::focusWidget();
  if (const std::optional<QWidget*> clicked = GetClickedField()) return *clicked;
  return FocusBehindWork() ? FocusBehindWork()->data() : QApplication::focusWidget();
}

EAnswer CWindowOperator::Ask(EIcon icon, const QString& title, const QString& text,
                             const std::vector<EAnswer>& answers) {
  if (!IsWindowThread()) {
    EAnswer answer = EAnswer::Cancel;
    QMetaObject::invokeMethod(qApp, [&] { answer = Ask(icon, title, text, answers); }, Qt::BlockingQueuedConnection);
    return answer;
  }
  FinishScan();
  KvMessageBoxDialog::Settings settings;
  settings.Caption = title;
  settings.Text = text;
  settings.Icon = icon == EIcon::Error ? "Error" : icon == EIcon::Question ? "Question" : "Warning";
  if (!answers.empty()) settings.Buttons = answers;
  if (icon == EIcon::Danger) settings.DefaultButton = settings.Buttons.size() - 1;
  settings.IsNarrow = icon == EIcon::Danger;  // it must be read to its end
  const auto answer = static_cast<EAnswer>(KvMessageBoxDialog(GetWindowToAskAbove(), settings).DoModal());
  // Closed without a button: the last one changes nothing.
  return std::ranges::count(settings.Buttons, answer) > 0 ? answer : settings.Buttons.back();
}

bool CWindowOperator::RunBusy(const QString& title, const std::function<void(CProgress&)>& work) {
  if (!IsWindowThread()) {  // work within work
    CSharedProgress own;
    CSharedProgress& progress = t_progress ? *t_progress : own;
    work(progress);
    return !progress.hasObeyed;
  }

  const CIdlePause pause;
  CSharedProgress progress;
  CFailures failures;
  std::thread worker([&] {
    t_progress = &progress;
    failures.Guard([&] { work(progress); });
    progress.isFinished = true;
    QMetaObject::invokeMethod(qApp, [] {}, Qt::QueuedConnection);  // wakes the loop below
  });

  // Work of a moment shows nothing, and what the operator types meanwhile waits for its end.
  bool isLong = false;
  QTimer patience;
  patience.setSingleShot(true);
  QObject::connect(&patience, &QTimer::timeout, [&] { isLong = true; });
  patience.start(300);
  QApplication::setOverrideCursor(Qt::BusyCursor);
  while (!progress.isFinished && !isLong) {
    QApplication::processEvents(QEventLoop::ExcludeUserInputEvents | QEventLoop::WaitForMoreEvents);
  }
  QApplication::restoreOverrideCursor();

  if (!progress.isFinished) {
    CProgressDialog dialog(GetWindowToAskAbove(), "Please wait...", [&] { progress.isCancelled = true; });
    dialog.setAttribute(Qt::WA_ShowWithoutActivating);
    // Wayland gives the focus to every window but a tool tip, and keys are lost until it has come back.
    if (!CanPlaceWindows() && dialog.parent()) dialog.setWindowFlags(Qt::ToolTip);
    dialog.setWindowFlag(Qt::WindowDoesNotAcceptFocus);
    const CInputBarrier barrier(&dialog);
    // Behind a sheet the work is none of the operator's. All that he goes on doing there waits, his clicks too.
    const bool isBehindSheet = QApplication::activeModalWidget() != nullptr;
    const auto show = [&] {
      const auto [name, fraction, cancelText] = progress.GetStep();
      dialog.SetRow(0, name.isEmpty() ? title : name, fraction);
      dialog.SetCancellable(!isBehindSheet && progress.canBeCancelled && !progress.isCancelled, cancelText);
    };
    show();
    QTimer refresh;
    QObject::connect(&refresh, &QTimer::timeout, show);
    refresh.start(50);
    const auto input = isBehindSheet ? QEventLoop::ExcludeUserInputEvents : QEventLoop::AllEvents;
    while (!progress.isFinished) QApplication::processEvents(input | QEventLoop::WaitForMoreEvents);
  }
  worker.join();
  failures.Throw();
  return !progress.hasObeyed;
}

}  // namespace ReactiveMFC
