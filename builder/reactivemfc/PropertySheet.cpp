#include "builder/reactivemfc/PropertySheet.h"

#include <QHash>
#include <QListWidget>
#include <QStackedWidget>
#include <QTabBar>

#include "builder/reactivemfc/Controls.h"
#include "builder/reactivemfc/Icons.h"
#include "builder/reactivemfc/Layouter.h"

namespace ReactiveMFC {

namespace {
QHash<QString, int>& RememberedPages() {
  static QHash<QString, int> pages;  // by the name of the sheet
  return pages;
}
}  // namespace

CPropertyPage::CPropertyPage() {
  setBackgroundRole(QPalette::Base);
  setAutoFillBackground(true);
}

bool CPropertyPage::IsValid() const { return FindInvalidControl(*this) == nullptr; }

CPropertySheet::CPropertySheet(const Settings& settings)
    : CDialog({.Caption = settings.Name, .Size = settings.Size, .ResizeMode = settings.ResizeMode}),
      settings_(settings),
      stack_(new QStackedWidget) {
  stack_->setFrameStyle(QFrame::StyledPanel);
  CLayouter& layout = *new CLayouter(this);
  layout.SetMargins(LayoutSheetMargins);
  const auto select = [this](int index) {
    if (index >= 0 && index != active_) RunGuarded([this, index] { SetActivePage(index); });
  };
  if (settings.Look == Tabs) {
    tabs_ = new QTabBar;
    tabs_->setExpanding(false);
    tabs_->setDocumentMode(true);
    tabs_->setUsesScrollButtons(true);
    connect(tabs_, &QTabBar::currentChanged, this, select, Qt::QueuedConnection);
    layout.Add(tabs_).Add(stack_);
  } else {
    icons_ = new QListWidget;
    icons_->setAccessibleName("Pages");
    icons_->setIconSize({32, 32});
    icons_->setViewMode(QListView::IconMode);
    icons_->setMovement(QListView::Static);
    icons_->setFlow(QListView::TopToBottom);
    icons_->setWrapping(false);
    icons_->setWordWrap(true);
    icons_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(icons_, &QListWidget::currentRowChanged, this, select, Qt::QueuedConnection);
    layout.BeginHorizontal().Add(icons_).SetFixedWidth(120);
    layout.Add(stack_).SetMargins(LayoutHorizontalGap).End();
  }
  AddButtons(layout);
}

void CPropertySheet::AddButtons(CLayouter& layout) {
  layout.BeginHorizontal().SetMargins(LayoutVerticalGap).SetAlignment(5);
  const auto add = [&](bool isShown, const QString& text, std::function<void()> onClick) -> CButtonCtrl* {
    if (!isShown) return nullptr;
    auto* const button = new CButtonCtrl(text, std::move(onClick));
    const bool isFirst = layout.count() == (icons_ ? 2 : tabs_ ? 2 : 1);
    layout.Add(button);
    if (!isFirst) layout.SetMargins(LayoutHorizontalGap);
    return button;
  };
  if (CButtonCtrl* const ok = add(settings_.ShowOk, settings_.OkText, [this] { accept(); })) {
    ok->setDefault(true);
    SetConfirmingButton(ok);
  }
  add(settings_.ShowCancel, "Cancel", [this] { reject(); });
  add(settings_.ShowApply, "Apply", [this] {
    if (CanConfirm()) Apply();
  });
  add(settings_.ShowHelp, "Help", [this] { ShowHelp(); });
  layout.End();
}

CPropertySheet::~CPropertySheet() { DeletePages(); }

void CPropertySheet::DeletePages() {
  active_ = -1;
  for (SPage& page : pages_) delete std::exchange(page.window, nullptr);
  pages_.clear();
}

void CPropertySheet::AddPage(const QString& caption, int helpId, PageFactory create, const QString& icon) {
  pages_.push_back({std::move(create), helpId});
  if (tabs_) tabs_->addTab(caption);
  if (icons_) new QListWidgetItem(GetIcon(icon), QString(caption).replace("&&", "&"), icons_);
}

CPropertyPage* CPropertySheet::GetPage() const {
  return active_ < 0 ? nullptr : pages_[static_cast<size_t>(active_)].window;
}

int CPropertySheet::GetHelpId() const { return active_ < 0 ? 0 : pages_[static_cast<size_t>(active_)].helpId; }

bool CPropertySheet::IsValid() const { return !GetPage() || GetPage()->IsValid(); }

bool CPropertySheet::CanConfirm() {
  CPropertyPage* const page = GetPage();
  if (!page) return true;
  ReportEdits(*page);
  UpdateNow();
  return !ShowError(*page) && page->IsValid();
}

void CPropertySheet::SetActivePage(int index) {
  if (index < 0 || index >= static_cast<int>(pages_.size())) return;
  if (index == active_ || CanConfirm()) ShowPage(index);
  ShowActive();
}

void CPropertySheet::ShowPage(int index) {
  SPage& page = pages_[static_cast<size_t>(index)];
  if (!page.window) {
    page.window = page.create();
    stack_->addWidget(page.window);
  }
  active_ = index;
  UpdateNow();  // before the page is seen
  stack_->setCurrentWidget(page.window);
  if (settings_.RememberPage) RememberedPages()[settings_.Name] = index;
}

/// The bar follows the pages: after a refused change it goes back.
void CPropertySheet::ShowActive() {
  const QSignalBlocker quiet(tabs_ ? static_cast<QObject*>(tabs_) : icons_);
  if (tabs_) tabs_->setCurrentIndex(active_);
  if (icons_) icons_->setCurrentRow(active_);
}

void CPropertySheet::showEvent(QShowEvent* event) {
  if (active_ < 0) {
    const int remembered = settings_.RememberPage ? RememberedPages().value(settings_.Name, 0) : 0;
    SetActivePage(remembered < static_cast<int>(pages_.size()) ? remembered : 0);
  }
  CDialog::showEvent(event);
}

}  // namespace ReactiveMFC
