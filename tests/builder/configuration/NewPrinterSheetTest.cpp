#include "builder/configuration/NewPrinterSheet.h"

#include <QPushButton>

#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/ListCtrl.h"
#include "builder/state/VNBStateManager.h"
#include "tests/support/Grids.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;

namespace {

/// Two makers with a model of the same name, and one printer with a preset of its own.
class NewPrinterTest : public WidgetTest {
 protected:
  NewPrinterTest() {
    State().Modify([](CVNBState& state) {
      CPreferences& preferences = state.Preferences;
      for (const char* const maker : {"Zeta", "Alpha"}) {
        for (const char* const model : {"One", "Two"}) {
          CPrinter& printer = preferences.GetOrAddPredefinedPrinterCompany(maker).GetOrAddPrinter(model);
          printer.ID = QString(maker) + "-" + model;
        }
      }
      preferences.GetOrAddPrinter("Mine").GetOrAddModelPreset("My Preset");
    });
  }
  ~NewPrinterTest() override {
    State().Modify([](CVNBState& state) { state.Preferences = *std::make_unique<CPreferences>(); });
  }
};

}  // namespace

TEST_F(NewPrinterTest, CreatesOnlyWhatWasChosen) {
  CNewPrinterSheet sheet;
  ShowActive(sheet);
  auto* const create = Find<QPushButton>(sheet, "Create");
  auto* const list = FindAll<CListCtrl>(sheet).at(0);
  EXPECT_TRUE(list->hasFocus());
  EXPECT_FALSE(create->isEnabled());
  QTest::keyClick(&sheet, Qt::Key_Return);
  EXPECT_TRUE(sheet.isVisible());

  QTest::keyClick(list, Qt::Key_End);
  QTest::keyClick(list, Qt::Key_Return);
  EXPECT_FALSE(sheet.isVisible());
  EXPECT_EQ(sheet.GetEditedState().Name, "Alpha Two") << "makers keep the order of the catalogue";
  EXPECT_EQ(sheet.GetEditedState().ID, "Alpha-Two");
}

TEST_F(NewPrinterTest, ModelPresetsStayWhenTheTemplateChanges) {
  CNewPrinterSheet sheet;
  ShowActive(sheet);
  auto* const list = FindAll<CListCtrl>(sheet).at(0);
  auto* const source = Find<CComboBoxCtrl>(sheet, "Select the source of the model presets");
  const CPrinter& printer = sheet.GetEditedState();
  const size_t standardCount = printer.ModelPresets.size();
  EXPECT_TRUE(printer.FindModelPreset("Casts"));

  TestGrids::Pick(*source, source->itemText(1));
  QTest::keyClick(list, Qt::Key_Home);
  sheet.UpdateNow();
  EXPECT_EQ(printer.Name, "Zeta One");
  EXPECT_TRUE(printer.FindModelPreset("My Preset"));
  EXPECT_FALSE(printer.FindModelPreset("Casts"));

  TestGrids::Pick(*source, source->itemText(0));
  QTest::keyClick(list, Qt::Key_Down);
  sheet.UpdateNow();
  EXPECT_EQ(printer.Name, "Zeta Two");
  EXPECT_EQ(printer.ModelPresets.size(), standardCount);
  EXPECT_EQ(list->GetSelection(), std::set<QString>{"Zeta Two"});
}
