#include "builder/shell/CommandHolder.h"

#include <QMenu>
#include <QToolBar>
#include <QToolButton>
#include <algorithm>

namespace {

constexpr int c_customizeButtonWidth = 14;

bool Contains(const CCommandList& commands, ECommand command) { return std::ranges::count(commands, command) > 0; }

}  // namespace

CCommandHolder::CCommandHolder(CCommands& commands, EKind kind, const SCommandGroup& original, QWidget& window)
    : commands_(commands), kind_(kind), original_(original), window_(window) {
  if (kind == EKind::MainBar) addCustomizeButton();
  SetCommands(original.Commands);
}

QString CCommandHolder::GetName() const {
  const char* const kind = IsBar() ? "Toolbar: " : kind_ == EKind::Menu ? "Menu: " : "Context menu: ";
  return kind + QString(original_.Title).remove('&');
}

void CCommandHolder::SetCommands(const CCommandList& commands) {
  CCommandList list;
  for (const ECommand command : commands) {
    const bool isAllowed = commands_.IsKnown(command) && (!IsFixed(command) || Contains(original_.Commands, command));
    if (command == ECommand::None || (isAllowed && !Contains(list, command))) list.push_back(command);
  }
  for (const ECommand command : original_.Commands) {
    if (IsFixed(command) && !Contains(list, command)) list.push_back(command);
  }
  list_ = std::move(list);

  for (QAction* const action : window_.actions()) {
    if (action == customizeButton_) continue;
    window_.removeAction(action);
    if (action->parent() == &window_) action->deleteLater();  // separators, and what a placeholder stood for
  }
  for (QAction* action : commands_.GetActions(list_)) {
    if (!action) (action = new QAction(&window_))->setSeparator(true);
    window_.insertAction(customizeButton_, action);
  }
  commands_.Customized.Emit();
}

bool CCommandHolder::HasTextLabels() const {
  return IsBar() && static_cast<QToolBar&>(window_).toolButtonStyle() != Qt::ToolButtonIconOnly;
}

void CCommandHolder::SetTextLabels(bool hasLabels) {
  if (!IsBar()) return;
  static_cast<QToolBar&>(window_).setToolButtonStyle(hasLabels ? Qt::ToolButtonTextUnderIcon : Qt::ToolButtonIconOnly);
  commands_.Customized.Emit();
}

void CCommandHolder::Reset() {
  SetCommands(original_.Commands);
  SetTextLabels(false);
}

// Quick customizing

void CCommandHolder::addCustomizeButton() {
  auto* const button = new QToolButton;
  auto* const menu = new QMenu(button);
  button->setMenu(menu);
  button->setPopupMode(QToolButton::InstantPopup);
  button->setAutoRaise(true);
  button->setFocusPolicy(Qt::NoFocus);
  button->setFixedWidth(c_customizeButtonWidth);
  button->setToolTip("Add or Remove Buttons");
  button->setAccessibleName(button->toolTip());
  QObject::connect(menu, &QMenu::aboutToShow, menu, [this, menu] { fillCustomizeMenu(*menu); });
  customizeButton_ = static_cast<QToolBar&>(window_).addWidget(button);
}

/// The original buttons and the operator's, each with a check mark.
void CCommandHolder::fillCustomizeMenu(QMenu& menu) {
  menu.clear();
  CCommandList offered = original_.Commands;
  std::ranges::copy_if(list_, std::back_inserter(offered),
                       [&](ECommand command) { return !Contains(original_.Commands, command); });
  std::erase(offered, ECommand::None);
  for (const ECommand command : offered) {
    QAction* const entry = menu.addAction(commands_[command].iconText(), [this, command] { toggleButton(command); });
    entry->setCheckable(true);
    entry->setChecked(Contains(list_, command));
  }
  menu.addSeparator();
  menu.addAction("Reset Toolbar", [this] { Reset(); });
  menu.addAction(&commands_[ECommand::Customize]);
}

/// A button comes back behind the nearest one that it originally followed, and behind the separators between them.
void CCommandHolder::toggleButton(ECommand command) {
  CCommandList list = list_;
  if (std::erase(list, command) == 0) {
    auto place = list.begin();
    for (const ECommand before : original_.Commands) {
      if (before == command) break;
      if (before == ECommand::None) {
        if (place != list.end() && *place == ECommand::None) ++place;
      } else if (const auto found = std::ranges::find(list, before); found != list.end()) {
        place = found + 1;
      }
    }
    list.insert(place, command);
  }
  SetCommands(list);
}
