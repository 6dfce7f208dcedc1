#include "builder/shell/DocumentType.h"

#include <gmock/gmock.h>

#include <QFile>
#include <QScopeGuard>
#include <QTemporaryDir>

TEST(DocumentTypeTest, TheDesktopStartsTheProgramFromWhereItRanLastWhateverItsPath) {
  const QTemporaryDir data;
  const auto restore = qScopeGuard([path = qgetenv("PATH"), home = qgetenv("XDG_DATA_HOME")] {
    qputenv("PATH", path);
    qputenv("XDG_DATA_HOME", home);
  });
  qputenv("PATH", data.path().toUtf8());  // the tools of the desktop would outlive the test
  qputenv("XDG_DATA_HOME", data.path().toUtf8());

  RegisterDocumentType("/old/VNBuilder");
  RegisterDocumentType(R"(/100% "new"/$a\b/VNBuilder)");
  QFile entry(data.filePath("applications/VNBuilder.desktop"));
  ASSERT_TRUE(entry.open(QIODevice::ReadOnly));
  EXPECT_THAT(entry.readAll().toStdString(), testing::HasSubstr(R"(Exec="/100%% \\"new\\"/\\$a\\\\b/VNBuilder" %f)"));
}
