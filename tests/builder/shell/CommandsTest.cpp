#include <QTest>
#include <limits>
#include <set>

#include "builder/shell/AvailableModelsPane.h"
#include "tests/builder/shell/MainFrameFixture.h"

using namespace ReactiveMFC;
using enum ECommand;

TEST_F(MainFrameTest, NoCommandIsGreyedOutForGood) {
  CCommands& commands = window.GetCommands();
  std::set<int> greyed;
  for (int number = 1; number <= std::numeric_limits<uint16_t>::max(); ++number) {
    if (commands.IsKnown(static_cast<ECommand>(number))) greyed.insert(number);
  }
  for (const ECommand placeholder : {RecentFiles, Windows}) greyed.erase(static_cast<int>(placeholder));
  ASSERT_FALSE(greyed.empty());
  const auto look = [&] {
    Settle();
    std::erase_if(greyed, [&](int number) { return commands[static_cast<ECommand>(number)].isEnabled(); });
  };

  State().Modify([](CVNBState& state) { state.Preferences.GetOrAddBuildTemplate("Molds").DefaultPrinter = "P"; });
  Click(OfferModels(), "1L");
  look();
  for (const ECommand command : {AddModels, SelectAll, AddLayer, LayerAbove, SaveWorkspace}) {
    Give(command);
    look();
  }
  State().Modify([](CVNBState& state) {
    state.AvailableModels.SetFilter("1");
    state.BuildFactory.SelectedBuildTemplates = std::set<QString>{"Molds"};
  });
  look();
  Give(AttachTask);
  look();
  EXPECT_THAT(greyed, testing::IsEmpty());
}

TEST_F(MainFrameTest, NeitherListNorScannerAddsModelsToThePreview) {
  CListCtrl& files = OfferModels();
  const CPlatform& platform = *State()->GetActivePlatform();
  const auto activate = [&] {
    Click(files, "1L");
    QTest::keyClick(&files, Qt::Key_Return);  // the same as a double click
    Settle();
  };
  Give(AddLayer);
  Give(TogglePreview);
  activate();
  EXPECT_TRUE(platform.Models.empty());

  State().Modify([](CVNBState& state) { state.Preferences.EnableBarcodeMode = true; });
  auto& filter = *window.findChild<CAvailableModelsFilterControl*>();
  QTest::keyClicks(&filter, "1\r");
  Settle();
  EXPECT_TRUE(platform.Models.empty());
  EXPECT_EQ(user.texts.filter("No model was added").size(), 2);

  Give(TogglePreview);
  activate();
  EXPECT_EQ(platform.Models.size(), 2u);
}
