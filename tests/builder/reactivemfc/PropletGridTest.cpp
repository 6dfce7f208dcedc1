#include "builder/reactivemfc/PropletGridCtrl.h"

#include <QDialog>
#include <QLocale>
#include <QPlainTextEdit>
#include <QScopeGuard>
#include <QTimer>
#include <QToolButton>
#include <QVBoxLayout>
#include <limits>

#include "foundation/base/Exception.h"
#include "tests/support/Grids.h"

using namespace ReactiveMFC;
using namespace TestGrids;

namespace {

constexpr CPropletKey<float> c_height{u"T.Size.Height"};
constexpr CPropletKey<int32_t> c_count{u"T.Size.Count"}, c_huge{u"T.Size.Huge"}, c_fixed{u"T.Size.Fixed"};
constexpr CPropletKey<bool> c_flag{u"T.Flag"};
constexpr CPropletKey<uint32_t> c_color{u"T.Color"};
constexpr CPropletKey<QString> c_kind{u"T.Kind"}, c_folder{u"T.Folder"}, c_note{u"T.Note"}, c_list{u"T.List"};

class CTestSchema : public KvPropletSchema {
 public:
  using Limits = std::numeric_limits<int32_t>;
  CTestSchema()
      : KvPropletSchema(
            u"T", "", "",
            {std::make_shared<KvPropletSchemaGroup>(
                 u"Size", "Size", "",
                 KvPropletSchemaElements{
                     std::make_shared<KvPropletSchemaFloat>(u"Height", "Height", "How high.", 1.5f, 0.1f, -10, 10, 2,
                                                            "mm"),
                     std::make_shared<KvPropletSchemaInteger>(u"Count", "Count", "", 3, 1, 2, 4, ""),
                     std::make_shared<KvPropletSchemaInteger>(u"Huge", "Huge", "", Limits::max() - 1, 1, Limits::min(),
                                                              Limits::max(), ""),
                     std::make_shared<KvPropletSchemaInteger>(u"Fixed", "Fixed", "", 1, 0, 0, 9, "")}),
             std::make_shared<KvPropletSchemaBool>(u"Flag", "Flag", "", true),
             std::make_shared<KvPropletSchemaColor>(u"Color", "Color", "", 0xFF010203),
             std::make_shared<KvPropletSchemaMultiString>(
                 u"Kind", "Kind", "", "A",
                 std::vector<KvPropletSchemaMultiString::SOption>{{"A", "First"}, {"B", "Second"}, {"C", "Third"}}),
             std::make_shared<KvPropletSchemaDirectory>(u"Folder", "Folder", "", "/a"),
             std::make_shared<KvPropletSchemaString>(u"Note", "Note", "", "a\\nb", true),
             std::make_shared<KvPropletSchemaCallbackString>(u"List", "List", "", "x", nullptr,
                                                             [](const QString&) { return true; })}) {}
  uint32_t GetVersion() const override { return 1; }
  void UpdateCustomMembers(const KvPropletData& data) override {
    SetMemberEnabled(c_count, data.Get(c_flag));
    SetMemberVisible(c_folder, data.Get(c_flag));
  }
};

/// A grid over three objects, above a button that takes no focus.
class PropletGridTest : public WidgetTest {
 protected:
  PropletGridTest() {
    for (KvPropletData* const object : {&a, &b, &c}) schema.WriteDefaults(*object);
    auto* const layout = new QVBoxLayout(&window);
    layout->addWidget(&grid);
    layout->addWidget(&button);
    button.setFocusPolicy(Qt::NoFocus);
    window.resize(500, 500);
    ShowActive(window);
    Refresh();
  }
  void Refresh() { grid.SetSchemaAndData(schema, {&a, &b, &c}); }
  KvPropletData TakeEdits() {
    KvPropletData edits;
    grid.GetValue(edits);
    return edits;
  }
  template <class T>
  static KvPropletData One(const CPropletKey<T>& key, const std::type_identity_t<T>& value) {
    KvPropletData data;
    data.Set(key, value);
    return data;
  }
  QStringList GetOptions(QStringView key) {
    grid.View().setCurrentIndex(grid.View().FindValueCell(key));
    return GetEntries(*grid.View().EditItem()->findChild<QComboBox*>());
  }
  bool IsEditing() { return dynamic_cast<CPropletGridEditor*>(window.focusWidget()->parentWidget()); }

  CTestSchema schema;
  KvPropletData a, b, c;
  QDialog window;
  CPropletGridCtrl& grid = *new CPropletGridCtrl;
  QToolButton& button = *new QToolButton;
};

}  // namespace

TEST_F(PropletGridTest, RowsTellWhetherTheObjectsAgree) {
  EXPECT_EQ(GetCell(window, c_height), "1.50 mm");
  EXPECT_EQ(GetCell(window, c_color), "1, 2, 3");
  EXPECT_EQ(GetOptions(c_kind), (QStringList{"First", "Second", "Third"}));

  a.Set(c_flag, false);
  a.Set(c_height, 10);
  b.Set(c_height, -2);
  c.Set(c_kind, "C");
  a.Set(c_folder, "/B");
  Refresh();
  EXPECT_EQ(GetCell(window, c_height), "<3 different values>");
  EXPECT_EQ(GetCell(window, c_count), "3");
  EXPECT_EQ(GetOptions(c_flag), (QStringList{"Yes\t | 2x", "No\t | 1x"}));
  EXPECT_EQ(GetOptions(c_height), (QStringList{"-2.00 mm\t | 1x", "1.50 mm\t | 1x", "10.00 mm\t | 1x"}));
  EXPECT_EQ(GetOptions(c_kind), (QStringList{"First\t | 2x", "Second", "Third\t | 1x"}));
  EXPECT_EQ(GetOptions(c_folder), (QStringList{"/a\t | 2x", "/B\t | 1x"}));

  grid.SetSchemaAndData(schema, {});
  EXPECT_EQ(GetCell(window, c_height), "-");
  EXPECT_FALSE(CanEdit(window, c_height));
  EXPECT_TRUE(TakeEdits().IsEmpty());
}

TEST_F(PropletGridTest, FlawedDataIsShownAsItIs) {
  a.Remove(c_height);
  a.Set(c_kind, "Gone");
  a.SetValue(c_flag, 0);  // a number
  grid.SetSchema(schema, a);
  EXPECT_EQ(GetCell(window, c_height), "1.50 mm");
  EXPECT_EQ(GetCell(window, c_kind), "Gone");
  EXPECT_EQ(GetCell(window, c_flag), "No");
  EXPECT_TRUE(GetOptions(c_list).isEmpty());
}

TEST_F(PropletGridTest, TypedTexts) {
  struct SCase {
    QStringView key;
    const char* typed;
    std::optional<CbVariant> edit;
    const char* cell;
    const char* locale = "en_US";
  };
  const SCase cases[] = {{c_height, " 2.25 mm ", 2.25f, "2.25 mm"},
                         {c_height, "2,25mm", 2.25f, "2,25 mm", "de_DE"},
                         {c_height, "2.25", 2.25f, "2,25 mm", "de_DE"},
                         {c_height, "99", 99.f, "10.00 mm"},  // the limit is the owner's business, but it is shown
                         {c_height, "1,5", {}, "1.50 mm"},
                         {c_height, "abc", {}, "1.50 mm"},
                         {c_height, "", {}, "1.50 mm"},
                         {c_height, "nan", {}, "1.50 mm"},
                         {c_height, "2 cm", {}, "1.50 mm"},
                         {c_count, "2.7", {}, "3"},
                         {c_count, "1e30", std::numeric_limits<int32_t>::max(), "4"},
                         {c_color, "300, -5", 0xFFFF0000, "255, 0, 0"},
                         {c_folder, "models", {}, "/a"},
                         {c_folder, "", QString(), ""},
                         {c_folder, "https://erp/in", QString("https://erp/in"), "https://erp/in"}};
  const auto restoreLocale = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
  for (const SCase& test : cases) {
    SCOPED_TRACE(test.typed);
    QLocale::setDefault(QLocale(test.locale));
    Refresh();
    Type(window, test.key, test.typed);
    EXPECT_EQ(FindInvalidControl(window) == nullptr, test.edit.has_value());
    ReportEdits(window);
    KvPropletData expected;
    if (test.edit) expected.SetValue(test.key, *test.edit);
    EXPECT_EQ(TakeEdits(), expected);
    EXPECT_EQ(GetCell(window, test.key), test.cell);
    EXPECT_EQ(FindInvalidControl(window), nullptr);
  }
}

TEST_F(PropletGridTest, AnUntouchedEditorIsNoEdit) {
  for (KvPropletData* const object : {&a, &b, &c}) object->Set(c_height, 1.2345f);
  a.Set(c_count, 2);
  a.Set(c_note, "other");
  Refresh();
  for (const QStringView key : std::initializer_list<QStringView>{c_height, c_count, c_note}) {
    QTest::keyClick(ClickValue(window, key), Qt::Key_Return);
  }
  Pick(window, c_kind, "First");
  QTest::keyClick(Type(window, c_height, "7"), Qt::Key_Escape);
  EXPECT_TRUE(TakeEdits().IsEmpty());
  EXPECT_TRUE(window.isVisible()) << "Escape was for the editor";
}

TEST_F(PropletGridTest, ChoicesAreTakenByValue) {
  a.Set(c_height, 1.2345f);
  Refresh();
  Pick(window, c_height, "1.23 mm");
  EXPECT_EQ(TakeEdits(), One(c_height, 1.2345f));
  Pick(window, c_kind, "Second");
  EXPECT_EQ(TakeEdits(), One(c_kind, "B"));
  EXPECT_TRUE(TakeEdits().IsEmpty());
  EXPECT_EQ(a.Get(c_kind), "A") << "the grid writes nothing";
}

TEST_F(PropletGridTest, ARunOfSpinStepsIsOneEdit) {
  std::vector<KvPropletData> edits;
  grid.SetTargets({}, [&](const KvPropletData& edit) { edits.push_back(edit); });
  const auto spin = [&](QStringView key, Qt::Key arrow, int steps) {
    QWidget* const field = ClickValue(window, key);
    for (int i = 0; i < steps; ++i) QTest::keyClick(field, arrow);
  };
  spin(c_height, Qt::Key_Down, 9);
  ASSERT_TRUE(QTest::qWaitFor([&] { return !edits.empty(); }, 30000)) << "without Enter";
  spin(c_count, Qt::Key_Up, 5);
  spin(c_huge, Qt::Key_Up, 3);
  spin(c_fixed, Qt::Key_Up, 1);
  ReportEdits(window);
  EXPECT_EQ(edits, (std::vector{One(c_height, 0.6f), One(c_count, 4), One(c_huge, CTestSchema::Limits::max())}));
}

TEST_F(PropletGridTest, TypedTextOutlastsARefreshUnlessItsRowOrItsTargetsChange) {
  QStringList receivers;
  const auto aimAt = [&](const QString& name) {
    grid.SetTargets(HashValue(name), [&receivers, name](const KvPropletData&) { receivers << name; });
    Refresh();
  };
  aimAt("first");
  Type(window, c_height, "7");
  a.Set(c_count, 2);
  aimAt("first");
  QTest::mouseClick(&button, Qt::LeftButton);
  EXPECT_EQ(receivers, QStringList{"first"});

  Type(window, c_height, "8");
  aimAt("second");
  Type(window, c_height, "9");
  a.Set(c_height, 5);
  Refresh();
  ReportEdits(window);
  EXPECT_EQ(receivers, QStringList{"first"}) << "both were dropped";

  QTest::keyClick(ClickValue(window, c_huge), Qt::Key_Down);
  aimAt("third");
  EXPECT_EQ(receivers, (QStringList{"first", "second"})) << "a step is complete, and was meant for the ones before";
}

TEST_F(PropletGridTest, TheKeyboardIsEnough) {
  const auto press = [&](Qt::Key key) { QTest::keyClick(window.focusWidget(), key); };
  grid.setFocus();
  press(Qt::Key_Home);
  press(Qt::Key_Down);
  EXPECT_EQ(grid.findChild<QLabel*>()->text(), "How high.");
  press(Qt::Key_X);
  press(Qt::Key_Return);
  EXPECT_TRUE(IsEditing()) << "no number: cannot be confirmed";
  press(Qt::Key_Backspace);
  press(Qt::Key_4);
  press(Qt::Key_Return);
  EXPECT_EQ(TakeEdits(), One(c_height, 4));

  Refresh();
  EXPECT_TRUE(IsEditing());
  press(Qt::Key_Down);  // goes on and does not spin
  press(Qt::Key_F2);
  press(Qt::Key_Up);
  press(Qt::Key_Return);
  EXPECT_EQ(TakeEdits(), One(c_count, 4));
}

TEST_F(PropletGridTest, LineBreaksAreStoredAsTwoCharacters) {
  QTimer::singleShot(0, [] {
    auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    auto* const text = dialog->findChild<QPlainTextEdit*>();
    EXPECT_EQ(text->toPlainText(), "a\nb");
    text->setPlainText("a\nb\nc");
    dialog->accept();
  });
  QTest::keyClick(ClickValue(window, c_note), Qt::Key_F4);
  EXPECT_EQ(TakeEdits(), One(c_note, "a\\nb\\nc"));
}

TEST_F(PropletGridTest, RowsFollowTheSchemaObject) {
  a.Set(c_flag, false);
  schema.UpdateCustomMembers(a);
  grid.SetValue(schema, {c_flag}, a);
  EXPECT_TRUE(CanEdit(window, c_height) && !CanEdit(window, c_count)) << "the same schema keeps its rows";
  EXPECT_TRUE(grid.View().visualRect(grid.View().FindValueCell(c_folder)).isEmpty());

  grid.SetValue(CTestSchema(), {u"T.Size"}, a);  // which is gone afterwards
  EXPECT_FALSE(grid.View().FindValueCell(c_flag).isValid());
  Enter(window, c_count, "2");
  EXPECT_EQ(TakeEdits(), One(c_count, 2));

  grid.SetReadOnly(true);
  Refresh();
  EXPECT_FALSE(grid.isEnabled() || CanEdit(window, c_height));
}

TEST_F(PropletGridTest, AnUnknownKindOfElementIsRefusedEachTime) {
  struct CStrange : vns::KvPropletSchemaValue<bool> {
    using KvPropletSchemaValue::KvPropletSchemaValue;
    std::shared_ptr<KvPropletSchemaElement> Clone() const override { return nullptr; }
  };
  const CTestSchema strange;
  strange.GetRoot()->AddElements({std::make_shared<CStrange>(u"Strange", "", "", true)});
  for (int i = 0; i < 2; ++i) EXPECT_THROW(grid.SetSchema(strange, a), CbException);
}
