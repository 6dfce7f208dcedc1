#include "builder/reactivemfc/PropertySheet.h"

#include <QHash>
#include <QListWidget>
#include <QScrollArea>
#include <QScrollBar>
#include <QShortcut>
#include <QStackedWidget>
#include <QTabBar>

#include "builder/reactivemfc/ButtonCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/Icons.h"
#include "builder/reactivemfc/VisualManager.h"

namespace ReactiveMFC {

namespace {

QHash<QString, int>& RememberedPages() {
  static QHash<QString, int> pages;  // by the name of the sheet
  return pages;
}

/// Needs as much room as its page does, as far as the screen has it.
class CPageScroller : public QScrollArea {
 public:
  explicit CPageScroller(QWidget* page) {
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    setWidgetResizable(true);
    setWidget(page);
  }

  QSize minimumSizeHint() const override {
    const QSize surroundings = MapDialogUnits({110, 56}, *this);  // the sheet's tabs or icons, and its buttons
    const QSize room = GetLargestDialogSize(*this) - surroundings;
    QSize size = widget()->minimumSizeHint();
    if (size.height() > room.height()) size.rwidth() += verticalScrollBar()->sizeHint().width();
    return size.boundedTo(room);
  }

 protected:
  bool viewportEvent(QEvent* event) override {
    if (event->type() == QEvent::LayoutRequest) updateGeometry();
    return QScrollArea::viewportEvent(event);
  }
};

}  // namespace

/// The controls that the Tab key reaches in a page, in its order.
static std::vector<QWidget*> FindFocusable(const QWidget& page) {
  std::vector<QWidget*> controls;
  for (QWidget* next = page.nextInFocusChain(); page.isAncestorOf(next); next = next->nextInFocusChain()) {
    if (next->focusPolicy() & Qt::TabFocus) controls.push_back(next);
  }
  return controls;
}

/// Paper, with the fields as white as the page; in dark windows fields can only be told apart when they are darker.
static QPalette::ColorRole GetPaperRole(const QPalette& colors) {
  return IsDark(colors) ? QPalette::Window : QPalette::Base;
}

CPropertyPage::CPropertyPage() {
  setBackgroundRole(GetPaperRole(palette()));
  setAutoFillBackground(true);
}

void CPropertyPage::changeEvent(QEvent* event) {
  QWidget::changeEvent(event);
  const auto role = GetPaperRole(palette());
  if (event->type() == QEvent::PaletteChange && backgroundRole() != role) setBackgroundRole(role);
}

bool CPropertyPage::IsValid() const { return FindInvalidControl(*this) == nullptr; }

CPropertySheet::CPropertySheet(const Settings& settings)
    : CDialog({.Caption = settings.Name, .Size = settings.Size, .ResizeMode = settings.ResizeMode}),
      settings_(settings),
      stack_(new QStackedWidget) {
  stack_->setFrameStyle(QFrame::StyledPanel);
  CLayouter& layout = *new CLayouter(this);
  layout.SetMargins(LayoutSheetMargins);
  const auto follow = [this] {
    const int chosen = tabs_ ? tabs_->currentIndex() : icons_->currentRow();
    if (active_ >= 0 && chosen != active_) RunGuarded([&] { SetActivePage(chosen); });
  };
  if (settings.Look == Tabs) {
    tabs_ = new QTabBar;
    tabs_->setExpanding(false);
    tabs_->setDrawBase(false);
    connect(tabs_, &QTabBar::currentChanged, this, follow, Qt::QueuedConnection);
    layout.Add(tabs_);
    layout.Add(stack_).SetMargins({0, -2, 0, 0});  // the active tab opens into the page
    tabs_->raise();
  } else {
    icons_ = new QListWidget;
    icons_->setAccessibleName("Pages");
    icons_->setIconSize({32, 32});
    icons_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    icons_->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    connect(icons_, &QListWidget::currentRowChanged, this, follow, Qt::QueuedConnection);
    layout.BeginHorizontal().Add(icons_);
    layout.Add(stack_).SetMargins(LayoutHorizontalGap).End();
  }

  buttons_ = MakeButtons(settings.ShowOk ? settings.OkText : QString(), settings.ShowCancel ? "Cancel" : QString());
  if (settings.ShowApply) {
    buttons_.push_back(new CButtonCtrl("Apply", [this] {
      if (canConfirm()) Apply();
    }));
  }
  if (settings.ShowHelp) buttons_.push_back(new CButtonCtrl("Help", [this] { ShowHelp(); }));
  CFormLayout(this).AddButtons(buttons_);

  for (const auto& [keys, step] :
       {std::pair{"Ctrl+Tab", 1}, {"Ctrl+PgDown", 1}, {"Ctrl+Shift+Tab", -1}, {"Ctrl+PgUp", -1}}) {
    new QShortcut(QKeySequence(keys), this, [this, step = step] { RunGuarded([&] { turnPage(step); }); });
  }
}

void CPropertySheet::AddPage(const QString& caption, EHelpTopic helpId, PageFactory create, const QString& icon) {
  pages_.push_back({std::move(create), helpId});
  if (tabs_) tabs_->addTab(caption);
  if (!icons_) return;
  auto* const item = new QListWidgetItem(GetIcon(icon), QString(caption).replace("&&", "&"), icons_);
  item->setSizeHint({icons_->sizeHintForColumn(0), 40});
  icons_->setFixedWidth(std::max(120, icons_->sizeHintForColumn(0) + 2 * icons_->frameWidth() + 8));
}

CPropertyPage* CPropertySheet::getPage() const {
  return active_ < 0 ? nullptr : pages_[static_cast<size_t>(active_)].window;
}

EHelpTopic CPropertySheet::getHelpId() const {
  return active_ < 0 ? EHelpTopic::Index : pages_[static_cast<size_t>(active_)].helpId;
}

bool CPropertySheet::IsValid() const { return !getPage() || getPage()->IsValid(); }

bool CPropertySheet::canConfirm() {
  CPropertyPage* const page = getPage();
  if (!page) return true;
  ReportEdits(*page);
  UpdateNow();
  return !ShowError(*page) && page->IsValid();
}

void CPropertySheet::SetActivePage(int index) {
  if (index < 0 || index >= static_cast<int>(pages_.size())) return;
  if (index == active_ || canConfirm()) showPage(index);
  showActive();
}

void CPropertySheet::turnPage(int step) {
  const int count = static_cast<int>(pages_.size()), before = active_;
  if (count > 1) SetActivePage((active_ + step + count) % count);
  if (active_ != before) focusPage();
}

void CPropertySheet::showPage(int index) {
  SPage& page = pages_[static_cast<size_t>(index)];
  if (!page.window) {
    page.window = page.create();
    page.place = stack_->addWidget(new CPageScroller(page.window));
    putBeforeButtons(*page.window);
  }
  active_ = index;
  UpdateNow();  // before the page is seen
  stack_->setCurrentIndex(page.place);
  if (settings_.RememberPage) RememberedPages()[settings_.Name] = index;
}

/// The Tab key goes from the page to the buttons, though these were there first.
void CPropertySheet::putBeforeButtons(const QWidget& page) {
  const std::vector<QWidget*> controls = FindFocusable(page);
  if (controls.empty()) return;
  QWidget* last = controls.back();
  for (QWidget* const button : buttons_) {
    setTabOrder(last, button);
    last = button;
  }
}

/// The bar follows the pages: after a refused change it goes back.
void CPropertySheet::showActive() {
  const QSignalBlocker quiet(tabs_ ? static_cast<QObject*>(tabs_) : icons_);
  if (tabs_) tabs_->setCurrentIndex(active_);
  if (icons_) icons_->setCurrentRow(active_);
}

void CPropertySheet::Prepare() {
  if (active_ < 0) {
    const int remembered = settings_.RememberPage ? RememberedPages().value(settings_.Name, 0) : 0;
    SetActivePage(remembered < static_cast<int>(pages_.size()) ? remembered : 0);
  }
  CDialog::Prepare();
  focusPage();
}

/// Where the operator begins to type.
void CPropertySheet::focusPage() {
  if (!getPage()) return;
  for (QWidget* const control : FindFocusable(*getPage())) {
    if (control->isEnabledTo(this)) return control->setFocus();
  }
}

}  // namespace ReactiveMFC
