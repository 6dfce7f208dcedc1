#include "builder/shell/CustomizeDialog.h"

#include <algorithm>

#include "builder/reactivemfc/ButtonCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/StaticCtrl.h"
#include "builder/shell/CommandHolder.h"

using namespace ReactiveMFC;
using enum ECommand;

namespace {

void CollectCommands(const SCommandGroup& menu, CCommandList& commands) {
  for (const ECommand command : menu.Commands) {
    if (const SCommandGroup* const submenu = FindSubmenu(command)) CollectCommands(*submenu, commands);
    if (command != None && !IsFixed(command)) commands.push_back(command);
  }
}

/// The main menus and the bars of the panes, as the program made them. A command may stand in several.
std::vector<SCommandGroup> GetCategories() {
  std::vector<SCommandGroup> sources = GetMainMenu(), categories;
  for (const ECommand pane :
       {AvailableModelsPane, PlatformPane, WorkingLayerPane, LayerPropertiesPane, ModelPropertiesPane}) {
    sources.push_back(GetPaneBar(pane));
  }
  for (const SCommandGroup& source : sources) {
    CollectCommands(source, categories.emplace_back(SCommandGroup{source.Title, {}}).Commands);
  }
  return categories;
}

QString GetEntryText(CCommands& commands, ECommand command) {
  if (command == None) return "(Separator)";
  if (command == RecentFiles) return "(Recent files)";
  if (command == Windows) return "(Windows and toolbars)";
  return commands[command].iconText() + (FindSubmenu(command) ? " (submenu)" : "");
}

/// The key of a row is its place in the list.
SListContent ListCommands(CCommands& commands, const CCommandList& list) {
  SListContent content;
  int place = 0;
  for (const ECommand command : list) {
    content.Rows.push_back({.Key = QString::number(place),
                            .Cells = {{GetEntryText(commands, command), GetIconName(command), place}},
                            .IsGrey = command == None});
    ++place;
  }
  return content;
}

int GetSelectedPlace(const CListCtrl& list) {
  const QString key = list.GetSelectedKey();
  return key.isEmpty() ? -1 : key.toInt();
}

CListCtrl* MakeList(const QString& name) {
  return new CListCtrl({.Columns = {name}, .ShowHeader = false, .SortableHeader = false, .EmptyText = "No commands."});
}

}  // namespace

CCustomizeDialog::CCustomizeDialog(CCommands& commands)
    : CDialog({.Caption = "Customize", .Size = {380, 220}, .ResizeMode = EResize::Both}),
      commands_(commands),
      categories_(GetCategories()),
      category_(new CComboBoxCtrl({.Sorted = false})),
      holder_(new CComboBoxCtrl({.Sorted = false})),
      offered_(MakeList("Commands")),
      entries_(MakeList("Entries")),
      textLabels_(new CCheckBoxCtrl("Show text labels")) {
  QStringList categories, holders;
  for (const SCommandGroup& category : categories_) categories << QString(category.Title).remove('&');
  for (const auto& holder : commands.GetHolders()) holders << holder->GetName();
  category_->SetItems(categories);
  category_->SetValue(0);
  holder_->SetItems(holders);
  holder_->SetValue(0);
  holder_->setMaxVisibleItems(static_cast<int>(holders.size()));
  layOut();

  category_->OnEdit([this] { showCategory(); });
  holder_->OnEdit([this] {
    entries_->SetSelection({});
    showHolder();
  });
  offered_->OnItemActivated([this](const QString&) { addSelectedCommand(); });
  for (CListCtrl* const list : {offered_, entries_}) {
    list->OnItemSelected([this](const QString&, bool) { enableButtons(); });
  }
  textLabels_->OnEdit([this] { getHolder().SetTextLabels(textLabels_->isChecked()); });
  customized_ = commands.Customized.Connect([this] { showHolder(); });
  showCategory();
  showHolder();
}

void CCustomizeDialog::layOut() {
  CLayouter& layout = *new CLayouter(this);
  const auto addColumn = [&](const QString& caption, CComboBoxCtrl* choice, CListCtrl* list) {
    choice->setAccessibleName(caption);
    layout.BeginVertical().SetStretchWidth(1);
    layout.Add(new CStaticCtrl(caption + ':')).SetMargins(LayoutFieldMargins);
    layout.Add(choice);
    layout.Add(list).SetMargins(LayoutSmallVerticalGap).End();
  };
  const auto addButton = [&](const QString& text, std::function<void()> onClick) {
    auto* const button = new CButtonCtrl(text, std::move(onClick));
    layout.Add(button).SetMargins(LayoutVerticalGap);
    return button;
  };

  layout.SetMargins(LayoutSheetMargins);
  layout.BeginHorizontal();
  addColumn("Category", category_, offered_);
  layout.BeginVertical().SetMargins({8, 0, 8, 0}).SetAlignment(EAlignment::Center);
  add_ = addButton("&Add", [this] { addSelectedCommand(); });
  addButton("&Separator", [this] { insert(None); });
  remove_ = addButton("&Remove", [this] { remove(); });
  up_ = addButton("&Up", [this] { move(-1); });
  down_ = addButton("&Down", [this] { move(1); });
  addButton("R&eset", [this] { getHolder().Reset(); });
  layout.End();
  addColumn("Toolbar or menu", holder_, entries_);
  layout.End();
  layout.Add(textLabels_).SetMargins(LayoutSmallVerticalGap).SetAlignment(EAlignment::MiddleRight);
  CFormLayout(this).AddButtons(MakeButtons("Close", {}));
}

CCommandHolder& CCustomizeDialog::getHolder() const {
  return *commands_.GetHolders()[static_cast<size_t>(std::max(0, holder_->currentIndex()))];
}

int CCustomizeDialog::getPlace() const { return GetSelectedPlace(*entries_); }

void CCustomizeDialog::showCategory() {
  offered_->SetSelection({});
  offered_->SetContent(ListCommands(commands_, categories_[static_cast<size_t>(category_->currentIndex())].Commands));
  enableButtons();
}

void CCustomizeDialog::showHolder() {
  const CCommandHolder& holder = getHolder();
  entries_->SetContent(ListCommands(commands_, holder.GetCommands()));
  textLabels_->SetValue(holder.HasTextLabels());
  textLabels_->setEnabled(holder.IsBar());
  enableButtons();
}

void CCustomizeDialog::enableButtons() {
  const CCommandList& list = getHolder().GetCommands();
  const int place = getPlace();
  add_->setEnabled(GetSelectedPlace(*offered_) >= 0);
  remove_->setEnabled(place >= 0 && !IsFixed(list[static_cast<size_t>(place)]));
  up_->setEnabled(place > 0);
  down_->setEnabled(place >= 0 && place + 1 < std::ssize(list));
}

void CCustomizeDialog::addSelectedCommand() {
  const CCommandList& offered = categories_[static_cast<size_t>(category_->currentIndex())].Commands;
  if (const int place = GetSelectedPlace(*offered_); place >= 0) insert(offered[static_cast<size_t>(place)]);
}

/// Behind the selected entry, or at the end. A command that is there already moves.
void CCustomizeDialog::insert(ECommand command) {
  CCommandList list = getHolder().GetCommands();
  int place = getPlace() < 0 ? static_cast<int>(list.size()) : getPlace() + 1;
  if (const auto old = std::ranges::find(list, command); command != None && old != list.end()) {
    if (old - list.begin() < place) --place;
    list.erase(old);
  }
  list.insert(list.begin() + place, command);
  apply(list, place);
}

void CCustomizeDialog::remove() {
  CCommandList list = getHolder().GetCommands();
  const int place = getPlace();
  list.erase(list.begin() + place);
  apply(list, std::min(place, static_cast<int>(list.size()) - 1));
}

void CCustomizeDialog::move(int step) {
  CCommandList list = getHolder().GetCommands();
  const int place = getPlace();
  std::iter_swap(list.begin() + place, list.begin() + place + step);
  apply(list, place + step);
}

void CCustomizeDialog::apply(const CCommandList& list, int selectedPlace) {
  getHolder().SetCommands(list);
  entries_->SetSelection({QString::number(selectedPlace)});
  enableButtons();
}
