#include "builder/shell/CustomizeDialog.h"

#include <QToolBar>

#include "builder/reactivemfc/Form.h"

using enum ECommand;

namespace {

void AddCommands(const SMenu& menu, CCommandList& commands) {
  for (const SMenu::SItem& item : menu.Items) {
    for (const SMenu& inner : item.Menu) AddCommands(inner, commands);
    if (item.Command != None && item.Command != RecentFiles && item.Command != Windows) {
      commands.push_back(item.Command);
    }
  }
}

/// The main menus, and what only panes offer.
std::vector<SMenu> GetCategories() {
  std::vector<SMenu> categories = GetMainMenu();
  categories.push_back(
      {"Available Models", {RefreshAvailableModels, ClearFilter, LinkProcessing, PreviewAvailableModel}});
  categories.push_back({"Platform", {LayerAbove, LayerBelow}});
  return categories;
}

QString ToKey(ECommand command) { return QString::number(static_cast<int>(command)); }

}  // namespace

CCustomizeDialog::CCustomizeDialog(CCommands& commands, const QList<QToolBar*>& bars)
    : CDialog({.Caption = "Customize", .Size = {240, 280}, .ResizeMode = EResize::Both}),
      commands_(commands),
      bars_(bars),
      bar_(new CComboBoxCtrl({.Sorted = false})),
      list_(new CListCtrl({.Columns = {"Command"}, .CheckBoxes = true, .SortableHeader = false})) {
  QStringList names;
  for (const QToolBar* const bar : bars) names << bar->windowTitle();
  bar_->SetItems(names);
  bar_->SetValue(names.value(0));
  bar_->OnEdit([this] { ListCommands(); });
  list_->OnItemChecked(
      [this](const QString& key, bool isChecked) { PutOnBar(static_cast<ECommand>(key.toInt()), isChecked); });
  ListCommands();

  CFormLayout form(this);
  form.Add("Tool bar:", bar_);
  form.Add("Buttons:", list_);
  form.AddButtons(MakeButtons("Close", {}));
}

void CCustomizeDialog::ListCommands() {
  const QToolBar* const bar = bars_.value(std::max(0, bar_->currentIndex()));
  SListContent content;
  int place = 0;
  for (const SMenu& category : GetCategories()) {
    CCommandList commands;
    AddCommands(category, commands);
    for (const ECommand command : commands) {
      const QAction& action = commands_[command];
      content.Rows.push_back({.Key = ToKey(command),
                              .Cells = {{action.iconText(), GetIconName(command), place++}},
                              .Group = static_cast<int>(content.Groups.size()),
                              .IsChecked = bar->actions().contains(&action)});
    }
    content.Groups.push_back({QString(category.Title).remove('&')});
  }
  list_->SetContent(std::move(content));
}

void CCustomizeDialog::PutOnBar(ECommand command, bool isWanted) {
  QToolBar* const bar = bars_.value(std::max(0, bar_->currentIndex()));
  isWanted ? bar->addAction(&commands_[command]) : bar->removeAction(&commands_[command]);
}
