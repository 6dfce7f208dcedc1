// Shows the controls that the program's windows are made of: control_gallery
// or draws them without a display:
//   control_gallery --picture gallery.png [--dark]
//                   --show window|texts|grids|sheet|preferences|messages|panes|progress|icons
// QT_SCALE_FACTOR=1.5 and LANG=de_DE.UTF-8 work as usual.

#include <QApplication>
#include <QCommandLineParser>
#include <QDateTime>
#include <QDir>
#include <QLocale>
#include <QMainWindow>
#include <QPainter>
#include <QStyle>
#include <array>
#include <iostream>
#include <span>

#include "builder/reactivemfc/AboutDialog.h"
#include "builder/reactivemfc/BrowseCtrl.h"
#include "builder/reactivemfc/ButtonCtrl.h"
#include "builder/reactivemfc/CheckBoxCtrl.h"
#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/DockablePane.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/Icons.h"
#include "builder/reactivemfc/IdleLoop.h"
#include "builder/reactivemfc/LinkCtrl.h"
#include "builder/reactivemfc/ListCtrl.h"
#include "builder/reactivemfc/LocaleManager.h"
#include "builder/reactivemfc/MessageBoxDialog.h"
#include "builder/reactivemfc/MultiLineEditCtrl.h"
#include "builder/reactivemfc/ProgressDialog.h"
#include "builder/reactivemfc/PropertySheet.h"
#include "builder/reactivemfc/PropletGridCtrl.h"
#include "builder/reactivemfc/RadioButtonCtrl.h"
#include "builder/reactivemfc/RichStaticCtrl.h"
#include "builder/reactivemfc/SeparatorCtrl.h"
#include "builder/reactivemfc/StaticCtrl.h"
#include "builder/reactivemfc/VisualManager.h"
#include "foundation/base/Text.h"

using namespace ReactiveMFC;

namespace {

enum class EView { Default, Top };

/// Something to edit.
class CResin : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<QString> Name{this, "Shell Rose"};
  CStateAtom<QString> ID{this, "SR-17"};
  CStateAtom<QString> Printer{this, "Cara 4.0"};
  CStateAtom<EView> View{this, EView::Top};
  CStateAtom<std::set<QString>> Tags{this, {"shell", "Ear mould", "monitor"}};
  CStateAtom<unsigned> Counter{this, 4711u};
  CStateAtom<QString> Folder{this, "Jobs/Today"};
  CStateAtom<bool> IsTransparent{this, true};
  CStateAtom<CStateValidation> NameValidation{this};
  CStateAtom<CStateValidation> IDValidation{this};

  void SetName(const QString& name) {
    if (ReactiveState::SetValidation(NameValidation.Modify(), name.isEmpty(), "Name is empty.")) Name = name;
  }
  void SetID(const QString& id) {
    if (ReactiveState::SetValidation(IDValidation.Modify(), false, {}, id.isEmpty(), "ID is empty.")) ID = id;
  }
};

class CResins : public CStateClass {
 public:
  using CStateClass::CStateClass;
  CStateArray<CResin> Resins{this};
  CStateAtom<std::set<QString>> Selected{this};
};

class CResinGeneralPage : public CPropertyPage {
 public:
  explicit CResinGeneralPage(CStateManager<CResin>& resin) {
    CForm form(this, resin);
    form.Section("General Properties");
    form.BeginRow();
    form.Add("Name:", new CEditCtrl, &CResin::Name, &CResin::SetName, &CResin::NameValidation).SetStretchWidth(70);
    form.Add("Placeholder Value:", new CEditCtrl, &CResin::ID, &CResin::SetID, &CResin::IDValidation)
        .SetStretchWidth(30);
    form.EndRow();
    form.Add("Printer:", new CComboBoxCtrl({.Items = {"Cara 4.0", "Asiga Max", "Rapid Shape D30"}}), &CResin::Printer);
    form.Add("Model Tags:", new CEditCtrl, &CResin::Tags);
    form.Section("Permissions");
    form.Add(new CCheckBoxCtrl("Light shines through this material"), &CResin::IsTransparent);
  }
};

class CResinStoragePage : public CPropertyPage {
 public:
  explicit CResinStoragePage(CStateManager<CResin>& resin) {
    CForm form(this, resin);
    form.Section("Files");
    form.Add("Location:", new CBrowseCtrl({.BrowseKind = CBrowseCtrl::Folder}), &CResin::Folder);
    form.BeginRow();
    form.Add("Counter:", new CEditCtrl({.ReadOnly = true}), &CResin::Counter);
    form.Add(
        new CButtonCtrl("Reset Counter...", [&resin] { resin.DispatchFunction([](CResin& r) { r.Counter = 0u; }); }));
    form.EndRow();
  }
};

class CResinSheet : public CStateSheet<CResin> {
 public:
  explicit CResinSheet(const CResin& resin)
      : CStateSheet("Gallery.Resin", resin, {.Name = "Material", .Size = {340, 210}}) {
    AddPage<CResinGeneralPage>("General", EHelpTopic::Index, Manager());
    AddPage<CResinStoragePage>("Storage", EHelpTopic::Index, Manager());
  }
};

/// The page with a list of things.
class CResinsPage : public CPropertyPage {
 public:
  explicit CResinsPage(CStateManager<CResins>& resins) {
    CForm form(this, resins);
    form.Section("Materials");
    auto* const list = new CItemListCtrl(
        {.Columns = {"Name", "Printer"}, .EmptyText = "No materials configured."},
        {.New =
             [&resins] {
               CResinSheet sheet{CResin()};
               if (sheet.DoModal()) resins.Modify([&](CResins& r) { r.Resins.Append() = sheet.GetEditedState(); });
             },
         .Edit =
             [&resins](const QString& name) {
               CResinSheet sheet(*resins->Resins.Find(&CResin::Name, name));
               if (sheet.DoModal()) {
                 resins.Modify([&](CResins& r) { *r.Resins.Find(&CResin::Name, name) = sheet.GetEditedState(); });
               }
             },
         .Delete =
             [&resins](const QString& name) {
               resins.Modify(
                   [&](CResins& r) { r.Resins.Remove(r.Resins.GetIndex(r.Resins.Find(&CResin::Name, name))); });
             },
         .CanDelete = [&resins](const QString&) { return resins->Resins.size() > 1; }});
    list->List().BindRows(resins, &CResins::Resins, [](const CResin& resin) {
      return SListRow{resin.Name, {resin.Name.Get(), resin.Printer.Get()}};
    });
    form.Add(list);
  }
};

std::unique_ptr<CResins> MakeResins() {
  auto resins = std::make_unique<CResins>();
  for (const char* const name : {"Shell Rose", "Shell Clear", "Mould Soft", "Monitor Black"}) {
    resins->Resins.Append().Name = name;
  }
  return resins;
}

/// Preferences have their pages at the left.
class CPreferencesSheet : public CPropertySheet {
 public:
  CPreferencesSheet()
      : CPropertySheet({.Name = "Preferences", .Look = Icons, .Size = {480, 300}, .RememberPage = true}) {
    const std::pair<const char*, const char*> pages[] = {{"Local", "Local"},
                                                         {"System", "System"},
                                                         {"Workflow", "Workflow"},
                                                         {"Files && Directories", "FilesAndDirectories"},
                                                         {"Build Templates", "BuildTemplates"},
                                                         {"Printers && Materials", "PrintersAndMaterials"},
                                                         {"Colors", "Colors"},
                                                         {"Miscellaneous", "Miscellaneous"}};
    for (const auto& [caption, icon] : pages) {
      AddPage(caption, EHelpTopic::Index, [this] { return new CResinsPage(resins_); }, icon);
    }
  }

 private:
  CStateManager<CResins>& resins_ = EditCopy("Gallery.Preferences", *MakeResins());
};

/// Every control as it looks when all is well, with a warning, with an error, and disabled.
class CGalleryPage : public CPropertyPage {
 public:
  explicit CGalleryPage(CStateManager<CResin>& resin) : form_(this, resin) {
    form_.Section();
    form_.BeginRow();
    for (const char* const state : {"Valid", "Warning", "Error", "Disabled"}) {
      form_.Add(new CStaticCtrl(state, {.Bold = true})).SetStretchWidth(100);
    }
    form_.EndRow();
    addRow("Name:", [](int) { return new CEditCtrl; }, &CResin::Name);
    addRow("Platform:", [](int) { return new CEditCtrl({.CueBanner = "Enter a name here..."}); });
    addRow("Model Tags:", [](int) { return new CEditCtrl; }, &CResin::Tags);
    addRow("Printer:", [](int) { return new CComboBoxCtrl({.Items = {"Cara 4.0", "Asiga Max"}}); }, &CResin::Printer);
    addRow(
        "Material (removed):", [](int) { return new CComboBoxCtrl({.Items = {"Clear"}}); },
        [](const CResin&) { return QString("Shell Rose"); }, nullptr);
    addRow("Location:", [](int) { return new CBrowseCtrl({.BrowseKind = CBrowseCtrl::Folder}); }, &CResin::Folder);
    addRow([](int) { return new CCheckBoxCtrl("Enable the barcode mode"); }, &CResin::IsTransparent);
    addRow([](int) { return new CRadioButtonCtrl("Create a new configuration"); }, &CResin::IsTransparent);
    addRow([](int) { return new CStaticCtrl; },
           [](const CResin& r) { return "Weight: " + CLocaleManager::Format("%.2f g", r.Counter * 0.001); }, nullptr);
    addRow([](int) { return new CButtonCtrl("Reset Location..."); });
  }

 private:
  template <class TMake, class... TBinding>
    requires std::is_invocable_v<TMake, int>
  void addRow(TMake make, TBinding... binding) {
    addRow(QString(), make, binding...);
  }

  template <class TMake, class... TBinding>
  void addRow(const QString& caption, TMake make, TBinding... binding) {
    form_.BeginRow();
    for (int state = 0; state < 4; ++state) {
      auto* const control = make(state);
      form_.Add(caption, control, binding...).SetStretchWidth(100);
      control->setDisabled(state == 3);
      if (auto* const shown = dynamic_cast<CStateControl*>(static_cast<QWidget*>(control))) {
        if (state == 1) shown->SetValidation({CStateValidation::Warning, "Location not found."});
        if (state == 2) shown->SetValidation({CStateValidation::Error, "Name is empty."});
      }
    }
    form_.EndRow();
  }

  CForm<CResin> form_;
};

/// One property of every kind.
class CResinSchema : public KvPropletSchema {
 public:
  CResinSchema() : KvPropletSchema(u"Resin", "Resin", {}, {makeLook(), makeCuring(), makeFiles()}) {}
  uint32_t GetVersion() const override { return 1; }

 private:
  using Element = std::shared_ptr<KvPropletSchemaElement>;
  static Element makeLook() {
    const std::vector<KvPropletSchemaMultiString::SOption> finishes = {{"Matt", "Leave matt"}, {"Gloss", "Lacquer"}};
    return std::make_shared<KvPropletSchemaGroup>(
        u"Look", "Look", "What the parts look like.",
        KvPropletSchemaElements{
            std::make_shared<KvPropletSchemaColor>(u"Color", "Color", "A colour.", 0xFFFFAA88),
            std::make_shared<KvPropletSchemaBool>(u"Clear", "Transparent", "Yes or no.", false),
            std::make_shared<KvPropletSchemaMultiString>(u"Finish", "Finish", "One of fixed options.", "Matt",
                                                         finishes),
            std::make_shared<KvPropletSchemaString>(u"Label", "Label", "A text of several lines.", "Shell\\nRose",
                                                    /*isMultiLine=*/true)});
  }
  static Element makeCuring() {
    return std::make_shared<KvPropletSchemaGroup>(
        u"Curing", "Curing", "How the resin is cured.",
        KvPropletSchemaElements{
            std::make_shared<KvPropletSchemaFloat>(u"Layer", "Layer height", "A number from 0.01 to 1.", 0.05f,
                                                   /*increment=*/0.01f, /*minimum=*/0.01f, /*maximum=*/1.f,
                                                   /*decimals=*/2, "mm"),
            std::make_shared<KvPropletSchemaInteger>(u"Time", "Time", "A whole number from 1 to 60.", 10,
                                                     /*increment=*/1, /*minimum=*/1, /*maximum=*/60, "min")});
  }
  static Element makeFiles() {
    return std::make_shared<KvPropletSchemaGroup>(
        u"Files", "Files", "Where things are kept.",
        KvPropletSchemaElements{
            std::make_shared<KvPropletSchemaDirectory>(u"Folder", "Folder", "A folder.", QDir::tempPath()),
            std::make_shared<KvPropletSchemaFile>(u"Sheet", "Data sheet", "A file.", "", /*canBeEmpty=*/true,
                                                  "PDF Files,pdf"),
            std::make_shared<KvPropletSchemaCallbackString>(
                u"Drive", "Archive", "One of a list that is made when it is needed.", "tmp",
                [] { return QDir::root().entryList(QDir::Dirs | QDir::NoDotAndDotDot); },
                [](const QString&) { return true; })});
  }
};

/// The grid over one object, and over three that differ.
class CGridsPage : public CPropertyPage {
 public:
  CGridsPage() {
    for (KvPropletData& resin : resins_) schema_.WriteDefaults(resin);
    resins_[1].SetValue(u"Resin.Look.Finish", QString("Gloss"));
    resins_[1].SetValue(u"Resin.Look.Color", uint32_t{0xFF88AAFF});
    resins_[2].SetValue(u"Resin.Curing.Layer", 0.1f);
    CFormLayout form(this);
    form.Section("Property Grid");
    form.BeginRow();
    form.Add("The first resin:", one_);
    form.Add("All three resins:", all_);
    form.EndRow();
    one_->SetTargets({}, [this](const KvPropletData& edits) { change(edits, 1); });
    all_->SetTargets({}, [this](const KvPropletData& edits) { change(edits, resins_.size()); });
    refresh();
  }

 private:
  void change(const KvPropletData& edits, size_t count) {
    for (KvPropletData& resin : std::span(resins_).first(count)) {
      for (const auto& [key, value] : edits) resin.SetValue(key, value);
      schema_.Repair(resin);
    }
    QMetaObject::invokeMethod(this, [this] { refresh(); }, Qt::QueuedConnection);  // as an update cycle would
  }
  void refresh() {
    one_->SetSchema(schema_, resins_[0]);
    all_->SetSchemaAndData(schema_, {&resins_[0], &resins_[1], &resins_[2]});
  }

  const CResinSchema schema_;
  std::array<KvPropletData, 3> resins_;
  CPropletGridCtrl *const one_ = new CPropletGridCtrl, *const all_ = new CPropletGridCtrl;
};

class CGalleryWindow : public CPropertySheet {
 public:
  enum EPage { Texts, Grids, Controls };

  explicit CGalleryWindow(EPage page)
      : CPropertySheet({.Name = "Controls", .ShowCancel = false, .ShowHelp = false, .Size = {480, 260}}) {
    AddPage("Texts", EHelpTopic::Index, [this] { return makeTexts(); });
    AddPage<CGridsPage>("Grids", EHelpTopic::Index);
    AddPage<CGalleryPage>("Controls", EHelpTopic::Index, resin_);  // shows errors, and cannot be left therefore
    SetActivePage(page);
  }

 private:
  CPropertyPage* makeTexts() {
    auto* const page = new CPropertyPage;
    CForm form(page, resin_);
    form.Section("Texts");
    auto* const text = new CRichStaticCtrl;
    text->SetTextSize(CRichStaticCtrl::Heading16).AppendText("  Heading  ").AppendLineBreak();
    text->SetTextSize(CRichStaticCtrl::Colored16)
        .AppendText("Vantrel Builder is not yet configured...")
        .AppendLineBreak();
    text->SetTextSize(CRichStaticCtrl::Plain).AppendText("You can create a new configuration or use an existing one. ");
    text->AppendText("Careful!", CRichStaticCtrl::Red)
        .AppendText(" ")
        .AppendText("All is well.", CRichStaticCtrl::Green);
    form.Add(text);
    form.Add(new CLinkCtrl("https://www.example.com", "https://www.example.com"));
    using EImage = CButtonCtrl::Settings::EImagePosition;
    form.BeginRow();
    for (const EImage position : {EImage::Left, EImage::Right, EImage::Above}) {
      form.Add(new CButtonCtrl("&Layers", {}, {.Icon = "Layers", .ImagePosition = position}));
    }
    form.EndRow();
    form.Section("Separators");
    form.Add(new CSeparatorCtrl({.Thickness = 1}));
    form.Add(new CSeparatorCtrl({.Pattern = CSeparatorCtrl::Settings::DiagonalStripes}));
    form.Section("Several Lines");
    form.Add("Remarks:", new CMultiLineEditCtrl);
    return page;
  }

  CStateManager<CResin>& resin_ = EditCopy("Gallery.Resin", CResin());
};

/// Panes around an empty middle, as in the main window.
class CPanesWindow : public QMainWindow {
 public:
  CPanesWindow() {
    resize(1000, 620);
    setWindowTitle("Panes");
    setCentralWidget(new CView);
    addToolBar(new CToolBar("Standard", makeActions({"New", "Open", "Save", "", "ExportPlatform", "", "Preferences", "",
                                                     "Help", "About"})));
    addToolBar(new CToolBar("View", makeActions({"TogglePreview", "", "ViewDefault", "ViewFront", "ViewBack", "ViewTop",
                                                 "ViewBottom", "ViewLeft", "ViewRight", "", "ToggleColumns",
                                                 "ToggleBaseplates", "", "TogglePerspective"})));
    addToolBar(new CToolBar("Tools", makeActions({"DragModel", "RotateModel", "AlignModel", "SimulateCollisions", "",
                                                  "NestModels", "ArrangeModels", "", "CropBaseplate"})));

    auto* const models =
        new CDockablePane({.Caption = "Available Models", .Icon = "AvailableModels", .DefaultSize = {450, 400}});
    CForm form(models, resins_, CFormLayout::Beside);
    form.Layouter().Add(new CToolBar("Models",
                                     makeActions({"Refresh", "ClearFilter", "", "AddModels", "RemoveModels", "",
                                                  "LinkProcessing", "", "PreviewModel"}),
                                     {.IsPlain = true}));
    auto* const filter = new CEditCtrl({.CueBanner = "Search or filter models here..."});
    form.Layouter().Add(filter);
    auto* const list =
        new CListCtrl({.Columns = {"Name", "Side", "Preset", "Added", "Date modified"}, .MultiSelect = true});
    list->Bind(resins_, &CResins::Resins, [](const CResins&) { return listModels(); });
    list->BindSelection(resins_, [](const CResins& r) { return r.Selected.Get(); });
    list->OnItemSelected([this](const QString& key, bool isSelected) {
      resins_.DispatchFunction([=](CResins& r) {
        if (isSelected) {
          r.Selected.Modify().insert(key);
        } else {
          r.Selected.Modify().erase(key);
        }
      });
    });
    form.Layouter().Add(list).SetMargins(LayoutSmallVerticalGap);
    addDockWidget(Qt::LeftDockWidgetArea, models);

    auto* const platform = new CDockablePane({.Caption = "Platform", .Icon = "Platform", .DefaultSize = {380, 300}});
    CForm fields(platform, resins_, CFormLayout::Beside);
    const auto first = [](const CResins& r) { return r.Resins.empty() ? nullptr : &r.Resins[0].Name; };
    fields.Section();
    fields.Add("Name:", new CEditCtrl, first, nullptr);
    fields.Add("Printer:", new CComboBoxCtrl({.Items = {"Cara 4.0"}}));
    fields.BeginRow();
    fields.Add("Material:", new CComboBoxCtrl);
    fields.Add("Lot Number:", new CEditCtrl);
    fields.EndRow();
    fields.Layouter().Add(new CToolBar(
        "Layers", makeActions({"AddLayer", "RemoveLayer", "", "LayerAbove", "LayerBelow"}), {.IsPlain = true}));
    fields.Layouter().Add(new CListCtrl({.Columns = {"Layer", "Models"}, .EmptyText = "No layers."}));
    addDockWidget(Qt::RightDockWidgetArea, platform);
    filter->setFocus();
    resins_.DispatchFunction([](CResins& r) { r.Selected = std::set<QString>{"a3"}; });
    resins_.Update();
  }

 private:
  QList<QAction*> makeActions(const QStringList& names) {
    QList<QAction*> actions;
    for (const QString& name : names) {
      actions << (name.isEmpty() ? nullptr : new QAction(GetIcon(name), name, this));
      if (name == "NestModels" || name == "RemoveModels") actions.back()->setDisabled(true);
      if (name == "LinkProcessing" || name == "DragModel") {
        actions.back()->setCheckable(true);
        actions.back()->setChecked(true);
      }
    }
    return actions;
  }

  static SListContent listModels() {
    SListContent content{.Groups = {{"<No Model Preset>", "Folder"}, {"In-ear monitors", "Folder"}}};
    const char* const sides[] = {"Unknown", "Left", "Right"};
    const char* const endings[] = {"", "_L", "_R"};
    const char* const ears[] = {"Ear", "EarLeft", "EarRight"};
    for (int i = 0; i < 14; ++i) {
      const int side = i % 3, used = i % 4 == 1 ? i : 0;
      content.Rows.push_back({.Key = Text("a%d", i),
                              .Cells = {{Text("%d%s", 4711 + i / 3, endings[side]), i == 5 ? "EarInvalid" : ears[side]},
                                        {sides[side], {}, side},
                                        "<Default>",
                                        {{}, used > 9 ? "CountMany" : Text("Count%d", used), used},
                                        {CLocaleManager::FormatDate(QDateTime({2024, 5, i + 1}, {8, 0})), {}, i}},
                              .Group = i / 8,
                              .IsGrey = used > 0});
    }
    return content;
  }

  CStateManager<CResins> resins_{"Gallery.Panes", MakeResins()};
};

KvMessageBoxDialog* MakeMessage(const QString& caption, const QString& text, unsigned type) {
  KvMessageBoxDialog::Settings settings = KvMessageBoxDialog::ReadType(type);
  settings.Caption = caption;
  settings.Text = text;
  return new KvMessageBoxDialog(nullptr, settings);
}

QList<QWidget*> MakeMessages() {
  using M = KvMessageBoxDialog;
  return {
      MakeMessage("Export", "The platform was exported.", M::OkButton | M::InformationIcon),
      MakeMessage(
          "Delete",
          "Do you really want to delete the layer \"Layer 2\" and all of its 14 models?\n\nThis cannot be undone.",
          M::YesNoButtons | M::QuestionIcon),
      MakeMessage("Save", "Do you want to save the changes to \"Platform 4711\"?",
                  M::YesNoCancelButtons | M::WarningIcon | M::ThirdIsDefault),
      MakeMessage("Error",
                  "The file \"/data/4711_L.stl\" could not be read: it ends too early. <b>This is no markup.</b>",
                  M::OkCancelButtons | M::ErrorIcon),
      MakeMessage("Update", "Version 6.1 is available: see https://www.example.com/news.",
                  M::OkButton | M::InformationIcon | M::DetectLinks),
      MakeMessage("Text",
                  "{\\rtf1{\\colortbl;\\red200\\green0\\blue0;}A {\\b bold} and a {\\cf1 red} word.\\par Next line}",
                  M::OkButton | M::InformationIcon | M::IsRTF)};
}

/// All pictures at their usual sizes, and 16 pixels enlarged.
class CIconSheet : public QWidget {
 public:
  CIconSheet() { resize(c_columns * 118, (int(GetIconNames().size()) + c_columns - 1) / c_columns * 104); }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.fillRect(rect(), palette().color(QPalette::Window));
    painter.setPen(palette().color(QPalette::WindowText));
    QFont small = font();
    small.setPixelSize(9);
    painter.setFont(small);
    int i = 0;
    for (const QString& name : GetIconNames()) {
      const int x = i % c_columns * 118 + 6, y = i / c_columns * 104 + 4;
      const QImage enlarged = GetIcon(name).pixmap(QSize(16, 16), 1).toImage().scaled(64, 64);
      painter.drawImage(x, y, enlarged);
      GetIcon(name).paint(&painter, x + 70, y, 16, 16);
      GetIcon(name).paint(&painter, x + 70, y + 18, 24, 24);
      GetIcon(name).paint(&painter, x + 70, y + 44, 32, 32);
      painter.drawText(x, y + 88, name);
      ++i;
    }
  }

 private:
  static constexpr int c_columns = 12;
};

void UseDarkColors() {
  QPalette dark(QColor(53, 56, 60), QColor(45, 48, 51));
  dark.setColor(QPalette::Base, QColor(35, 37, 40));
  QApplication::style()->polish(dark);
  QApplication::setPalette(dark);
}

QPixmap Draw(QWidget* window) {
  window->show();
  QApplication::processEvents();
  RunIdleWork();
  QApplication::processEvents();
  return window->grab();
}

/// Several windows on one picture, one below the other.
QPixmap Draw(const QList<QWidget*>& windows) {
  QList<QPixmap> pictures;
  QSize size;
  for (QWidget* const window : windows) {
    pictures << Draw(window);
    const QSize own = pictures.back().deviceIndependentSize().toSize();
    size = QSize(std::max(size.width(), own.width() + 20), size.height() + own.height() + 10);
  }
  const double ratio = pictures.front().devicePixelRatio();
  QPixmap all(size * ratio);
  all.setDevicePixelRatio(ratio);
  all.fill(QColor(128, 140, 150));
  QPainter painter(&all);
  int y = 5;
  for (const QPixmap& picture : pictures) {
    painter.drawPixmap(10, y, picture);
    y += picture.deviceIndependentSize().toSize().height() + 10;
  }
  return all;
}

QPixmap DrawPart(const QString& part) {
  if (part == "sheet") {
    auto* const second = new CResinSheet{CResin()};
    second->show();
    second->SetActivePage(1);
    return Draw({new CResinSheet{CResin()}, second});
  }
  if (part == "preferences") return Draw(new CPreferencesSheet);
  if (part == "messages") return Draw(MakeMessages());
  if (part == "panes") return Draw(new CPanesWindow);
  if (part == "icons") return Draw(new CIconSheet);
  if (part == "progress") {
    auto* const progress = new CProgressDialog(nullptr, "Please wait...", [] {});
    progress->SetRow(7, "Writing print files...", 0.35);
    progress->SetRow(2, "Exporting \"Platform 4711\"...", 0.7);
    auto* const about = new CAboutDialog({.Dialog = {.Caption = "About this Application", .Size = {360, 210}},
                                          .Logo = "Application",
                                          .SidePicture = "Platform",
                                          .Url = "https://www.example.com",
                                          .ProductName = "Control Gallery",
                                          .Version = "6.0.4",
                                          .Notice = "All that the windows of this program are made of."});
    return Draw({progress, about});
  }
  if (part == "texts") return Draw(new CGalleryWindow(CGalleryWindow::Texts));
  if (part == "grids") return Draw(new CGalleryWindow(CGalleryWindow::Grids));
  return Draw(new CGalleryWindow(CGalleryWindow::Controls));
}

}  // namespace

int main(int count, char** arguments) {
  QCommandLineParser parser;
  const QCommandLineOption picture("picture", "Draw to this file instead of a window.", "file"),
      part("show", "window, texts, grids, sheet, preferences, messages, panes, progress or icons", "part", "window"),
      dark("dark", "Light letters on a dark window.");
  parser.addOptions({picture, part, dark});
  parser.addHelpOption();
  QStringList words;
  for (int i = 0; i < count; ++i) words << QString::fromLocal8Bit(arguments[i]);
  if (words.contains("--picture")) qputenv("QT_QPA_PLATFORM", "offscreen");

  QApplication application(count, arguments);
  parser.process(application);
  QApplication::setStyle(new CVisualManager);
  if (parser.isSet(dark)) UseDarkColors();
  SetOperator(std::make_unique<CWindowOperator>());
  if (parser.isSet(picture)) {
    if (DrawPart(parser.value(part)).save(parser.value(picture))) return 0;
    std::cerr << "cannot write " << parser.value(picture).toStdString() << std::endl;
    return 1;
  }

  CPanesWindow panes;
  panes.show();
  CGalleryWindow(CGalleryWindow::Texts).DoModal(&panes);
  CPreferencesSheet().DoModal(&panes);
  for (QWidget* const message : MakeMessages()) static_cast<KvMessageBoxDialog*>(message)->DoModal();
  return QApplication::exec();
}
