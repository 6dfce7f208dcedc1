#include "builder/configuration/NewPlatformSheet.h"

#include "builder/documents/VNBDocumentContext.h"
#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/state/Preferences.h"
#include "tests/support/Grids.h"
#include "tests/support/TestOperator.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;

namespace {

class NewPlatformTest : public WidgetTest {
 protected:
  NewPlatformTest() {
    for (const auto& [name, material] : {std::pair{"Small", "Clear"}, {"Large", "Rose"}, {"Broken", "Gone"}}) {
      CPrinter& printer = preferences_.GetOrAddPrinter(name);
      printer.ID = name;
      printer.DefaultMaterial = QString(material);
    }
    for (const char* const name : {"Clear", "Rose"}) {
      preferences_.GetOrAddMaterial(name).LotNumber = QString("Lot of ") + name;
    }
    preferences_.PlatformNamePattern = QString("{{id}} {{printer}}");
    context_.AttachState(preferences_);
    context_.SetID("4711");
    CPlatform platform;
    platform.SetPrinter(*preferences_.FindPrinter("Small"));
    platform.Material = *preferences_.FindMaterial("Clear");
    sheet_ = std::make_unique<CNewPlatformSheet>(context_, platform);
    ShowActive(*sheet_);
  }
  ~NewPlatformTest() override { SetOperator(nullptr); }

  void Choose(CComboBoxCtrl* list, const QString& text) {
    TestGrids::Pick(*list, text);
    sheet_->UpdateNow();
  }

  CPreferences preferences_;
  CVNBDocumentContext context_;
  std::unique_ptr<CNewPlatformSheet> sheet_;
  CTestOperator& user_ = CTestOperator::Install();
};

}  // namespace

TEST_F(NewPlatformTest, APrinterBringsItsMaterialAndItsName) {
  const CPlatform& platform = sheet_->GetEditedState();
  EXPECT_EQ(platform.Name, "4711 Small");
  Choose(Find<CComboBoxCtrl>(*sheet_, "Select the printer to use"), "Large");
  EXPECT_EQ(platform.Printer.Name, "Large");
  EXPECT_EQ(platform.Material.Name, "Rose");
  EXPECT_EQ(Find<CComboBoxCtrl>(*sheet_, "Select the material to use")->currentText(), "Rose");
  EXPECT_EQ(Find<CEditCtrl>(*sheet_, "Specify the lot number")->text(), "Lot of Rose");
  EXPECT_EQ(Find<CEditCtrl>(*sheet_, "Choose a name for the platform")->text(), "4711 Large");
}

TEST_F(NewPlatformTest, APrinterWithoutItsMaterialIsNotTaken) {
  auto* const printers = Find<CComboBoxCtrl>(*sheet_, "Select the printer to use");
  EXPECT_EQ(TestGrids::GetEntries(*printers), (QStringList{"Broken", "Large", "Small"}));
  Choose(printers, "Broken");
  EXPECT_EQ(printers->currentText(), "Small");
  EXPECT_EQ(sheet_->GetEditedState().Printer.Name, "Small");
  ASSERT_EQ(user_.texts.size(), 1);
  EXPECT_TRUE(user_.texts[0].contains("'Gone'"));
}

TEST_F(NewPlatformTest, WhatIsTypedCountsAtOnceAndAnEmptyNameDoesNot) {
  auto* const name = Find<CEditCtrl>(*sheet_, "Choose a name for the platform");
  auto* const lotNumber = Find<CEditCtrl>(*sheet_, "Specify the lot number");
  Retype(name, "");
  QTest::keyClick(name, Qt::Key_Return);
  EXPECT_TRUE(sheet_->isVisible());
  EXPECT_EQ(name->GetValidation().Message, "Name is empty.");
  Retype(name, "Monday");
  Retype(lotNumber, "L 5");
  QTest::keyClick(lotNumber, Qt::Key_Return);
  EXPECT_FALSE(sheet_->isVisible());
  EXPECT_EQ(sheet_->GetEditedState().Name, "Monday");
  EXPECT_EQ(sheet_->GetEditedState().Material.LotNumber, "L 5");
  EXPECT_EQ(preferences_.FindMaterial("Clear")->LotNumber, "Lot of Clear");
}
