#include "builder/reactivemfc/FileDialogs.h"

#include <gtest/gtest.h>

#include <QFileDialog>
#include <QTemporaryDir>
#include <QTimer>

#include "builder/reactivemfc/BrowseCtrl.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;

namespace {

/// A folder with two documents, and an operator who types a name, says no to every question and then gives up.
class FileDialogsTest : public WidgetTest {
 protected:
  FileDialogsTest() {
    for (const char* const name : {"monday.vnb", "26.12.vnb"}) QFile(folder.filePath(name)).open(QIODevice::WriteOnly);
    QObject::connect(&operator_, &QTimer::timeout, [this] { operate(); });
    operator_.start(1);
  }
  void WillType(const QString& name) {
    name_ = name;
    questions = 0;
  }

  QTemporaryDir folder;
  int questions = 0;

 private:
  void operate() {
    auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    if (!dialog) return;
    const bool isQuestion = !qobject_cast<QFileDialog*>(dialog);
    questions += isQuestion;
    if (isQuestion || name_.isEmpty()) return dialog->reject();
    dialog->findChild<QLineEdit*>("fileNameEdit")->setText(std::exchange(name_, {}));
    QMetaObject::invokeMethod(dialog, "accept", Qt::QueuedConnection);  // may ask
  }

  QTimer operator_;
  QString name_;
};

}  // namespace

TEST_F(FileDialogsTest, ASavedFileGetsItsExtensionAndReplacesNoneUnasked) {
  struct {
    const char *typed, *pattern, *saved;  // none: the operator was asked
  } const cases[] = {
      {"tuesday", "*.vnb", "tuesday.vnb"}, {"tuesday.VNB", "*.vnb", "tuesday.VNB"},
      {"27.12", "*.vnb", "27.12.vnb"},     {"tuesday", "*.*", "tuesday.vnb"},
      {"notes.txt", "*.*", "notes.txt"},   {"monday.vnb", "*.vnb", nullptr},
      {"monday", "*.vnb", nullptr},        {"26.12", "*.vnb", nullptr},
  };
  for (const auto& row : cases) {
    WillType(row.typed);
    const QStringList files =
        ShowFileDialog(EFileDialog::Save, nullptr, folder.path(), {}, {{"Files", row.pattern}}, "*.vnb");
    EXPECT_EQ(files, row.saved ? QStringList{folder.filePath(row.saved)} : QStringList()) << row.typed;
    EXPECT_EQ(questions, row.saved ? 0 : 1) << row.typed;
  }
}

TEST_F(FileDialogsTest, AChosenFileIsAnEditAndACancelledOneIsNone) {
  CBrowseCtrl field({.BaseFolder = folder.path(), .DefaultExtension = "vnb"});
  QStringList edits;
  field.OnEdit([&] { edits << field.text(); });
  for (const char* const name : {"monday", ""}) {
    WillType(name);
    field.Browse();
    QApplication::processEvents();
    EXPECT_EQ(edits, QStringList{"monday.vnb"}) << name;
  }
}
