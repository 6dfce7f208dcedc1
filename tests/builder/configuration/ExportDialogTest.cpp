#include "builder/configuration/ExportDialog.h"

#include <QCheckBox>
#include <QFile>
#include <QPushButton>
#include <QTemporaryDir>

#include "builder/reactivemfc/BrowseCtrl.h"
#include "builder/reactivemfc/ValidationCtrl.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;

namespace {

class ExportDialogTest : public WidgetTest {
 protected:
  ExportDialogTest() {
    CExportOptions options;
    options.PlatformPath = Path("a.stl");
    options.ReportPDFPath = Path("a.pdf");
    options.DocumentPath = Path("a.vnb");
    dialog_ = std::make_unique<CExportDialog>(options);
    ShowActive(*dialog_);
  }
  QString Path(const QString& name) const { return folder_.filePath(name); }
  bool CanExport() {
    dialog_->UpdateNow();
    return Find<QPushButton>(*dialog_, "Export")->isEnabled();
  }
  void Click(const QString& text) {
    QTest::mouseClick(Find<QCheckBox>(*dialog_, text), Qt::LeftButton, {}, QPoint(8, 8));
    dialog_->UpdateNow();
  }
  CBrowseCtrl* GetPath(const QString& text) { return Find<CBrowseCtrl>(*dialog_, text); }

  QTemporaryDir folder_;
  std::unique_ptr<CExportDialog> dialog_;
};

}  // namespace

TEST_F(ExportDialogTest, OnlyWhatIsWrittenHasToBeInOrder) {
  EXPECT_TRUE(CanExport());
  EXPECT_FALSE(GetPath("Report PDF")->isEnabled());
  Click("Report PDF");
  Retype(GetPath("Report PDF"), Path("a.stl"));
  EXPECT_FALSE(CanExport());
  Click("Report PDF");
  EXPECT_TRUE(CanExport());
  Click("Platform file");
  EXPECT_FALSE(CanExport()) << "nothing is written";
  EXPECT_FALSE(Find<QCheckBox>(*dialog_, "Separate components")->isEnabled());
}

TEST_F(ExportDialogTest, SaysWhatWouldBeReplacedAndTakesThePathTypedLast) {
  ASSERT_TRUE(QFile(Path("b.stl")).open(QIODevice::WriteOnly));
  CBrowseCtrl* const path = GetPath("Platform file");
  Retype(path, Path("b.stl"));
  EXPECT_TRUE(CanExport()) << "the operator may replace files";
  EXPECT_TRUE(Find<CValidationCtrl>(*dialog_, "File already exists."));
  Click("Close document");
  Retype(path, Path("c.stl"));
  QTest::keyClick(path, Qt::Key_Return);
  EXPECT_FALSE(dialog_->isVisible());
  EXPECT_EQ(dialog_->GetEditedState().PlatformPath, Path("c.stl"));
  EXPECT_TRUE(dialog_->GetEditedState().CloseDocument);
}

TEST_F(ExportDialogTest, IsNotHeldUpByAFolderThatItDoesNotShow) {
  CExportOptions options;
  options.PlatformPath = "out/4711.stl";
  options.MovedModelsFolderPath = "out/4711";
  options.DocumentPath = Path("a.vnb");
  dialog_ = std::make_unique<CExportDialog>(options);
  ShowActive(*dialog_);
  EXPECT_FALSE(CanExport());
  Retype(GetPath("Platform file"), Path("4711.stl"));
  EXPECT_TRUE(CanExport());
}
