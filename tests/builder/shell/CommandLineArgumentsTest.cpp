#include "builder/shell/CommandLineArguments.h"

#include <gtest/gtest.h>

#include <QDir>

#include "tests/support/TestOperator.h"

TEST(CommandLineArgumentsTest, FindsTheDocumentAndTheJobAndWarnsOfTheRest) {
  const QString here = QDir::currentPath() + "/";
  const struct {
    const char* name;
    QStringList arguments;
    QString fileName, messageSource;
    QStringList warnings;
  } cases[] = {
      {"nothing", {}, "", "", {}},
      {"a document", {"/data/Platform 7.vnb"}, "/data/Platform 7.vnb", "", {}},
      {"two documents", {"/data/a.vnb", "b.vnb"}, "b.vnb", "", {"Unexpected command line argument '/data/a.vnb'."}},
      {"a job", {"-execute", "job.xml"}, "", here + "job.xml", {}},
      {"a job in the other spelling", {"/Execute", "job.xml"}, "", here + "job.xml", {}},
      {"a job and a document", {"--execute", "/jobs/1.xml", "a.vnb"}, "a.vnb", "/jobs/1.xml", {}},
      {"a job from a server", {"-execute", "https://erp/job?id=1"}, "", "https://erp/job?id=1", {}},
      {"no job behind the flag", {"-execute"}, "", "", {}},
      {"an unknown flag", {"-Help", "a.vnb"}, "a.vnb", "", {"Unknown command line flag 'help'."}},
      {"a flag where the job is missing", {"-execute", "-x", "a.vnb"}, "a.vnb", "", {"Unknown command line flag 'x'."}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const CTestOperator& user = CTestOperator::Install();
    const CCommandLineArguments found(c.arguments);
    EXPECT_EQ(found.FileName, c.fileName);
    EXPECT_EQ(found.MessageSource, c.messageSource);
    EXPECT_EQ(user.texts, c.warnings);
    SetOperator(nullptr);
  }
}
