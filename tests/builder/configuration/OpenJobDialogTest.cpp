#include "builder/configuration/OpenJobDialog.h"

#include <QPushButton>

#include "builder/reactivemfc/BrowseCtrl.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;

class OpenJobTest : public WidgetTest {};

TEST_F(OpenJobTest, TakesAnyReferenceButNotOneThatWasDeleted) {
  COpenJobDialog dialog;
  ShowActive(dialog);
  auto* const open = Find<QPushButton>(dialog, "Open");
  auto* const field = FindAll<CBrowseCtrl>(dialog).at(0);
  EXPECT_TRUE(open->isEnabled());
  Retype(field, "4");
  Retype(field, "");
  dialog.UpdateNow();
  EXPECT_FALSE(open->isEnabled());
  EXPECT_EQ(field->GetValidation().Message, "Reference is empty.");
  EXPECT_EQ(dialog.GetJob().Reference, "4");
  Retype(field, "Job 4711");
  QTest::keyClick(field, Qt::Key_Return);
  EXPECT_FALSE(dialog.isVisible());
  EXPECT_EQ(dialog.GetJob().Reference, "Job 4711");
}
