#include "builder/shell/CustomizeDialog.h"

#include <QToolBar>

#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "foundation/base/Text.h"

using namespace ReactiveMFC;
using enum ECommand;

namespace {

void AddCommands(const SMenu& menu, CCommandList& commands) {
  for (const SMenu::SItem& item : menu.Items) {
    for (const SMenu& inner : item.Menu) AddCommands(inner, commands);
    commands.push_back(item.Command);
  }
}

/// The main menus and the bars of the panes. A command may stand in several.
std::vector<SBar> GetCategories() {
  std::vector<SBar> categories;
  for (const SMenu& menu : GetMainMenu()) AddCommands(menu, categories.emplace_back(SBar{menu.Title, {}}).Commands);
  for (const ECommand pane :
       {AvailableModelsPane, PlatformPane, WorkingLayerPane, LayerPropertiesPane, ModelPropertiesPane}) {
    categories.push_back(GetPaneBar(pane));
  }
  return categories;
}

QString ToKey(ECommand command, int group) { return Text("%d/%d", static_cast<int>(command), group); }
ECommand ToCommand(const QString& key) { return static_cast<ECommand>(key.section('/', 0, 0).toInt()); }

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
  bar_->OnEdit([this] { listCommands(); });
  list_->OnItemChecked([this](const QString& key, bool isChecked) { putOnBar(ToCommand(key), isChecked); });
  listCommands();

  CFormLayout form(this);
  form.Add("Tool bar:", bar_);
  form.Add("Buttons:", list_);
  form.AddButtons(MakeButtons("Close", {}));
}

void CCustomizeDialog::listCommands() {
  const QToolBar* const bar = bars_.value(std::max(0, bar_->currentIndex()));
  SListContent content;
  int place = 0;
  for (const SBar& category : GetCategories()) {
    const int group = static_cast<int>(content.Groups.size());
    for (const ECommand command : category.Commands) {
      if (command == None || command == RecentFiles || command == Windows) continue;
      const QAction& action = commands_[command];
      content.Rows.push_back({.Key = ToKey(command, group),
                              .Cells = {{action.iconText(), GetIconName(command), place++}},
                              .Group = group,
                              .IsChecked = bar->actions().contains(&action)});
    }
    content.Groups.push_back({QString(category.Title).remove('&')});
  }
  list_->SetContent(std::move(content));
}

void CCustomizeDialog::putOnBar(ECommand command, bool isWanted) {
  QToolBar* const bar = bars_.value(std::max(0, bar_->currentIndex()));
  isWanted ? bar->addAction(&commands_[command]) : bar->removeAction(&commands_[command]);
  listCommands();
}
