#include "builder/framework/FileSystemHelper.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "builder/framework/Operator.h"

namespace {

class FileSystemHelper : public testing::Test {
 protected:
  void MakeFile(const QString& name) {
    const QString path = root + name;
    ASSERT_TRUE(QDir().mkpath(QFileInfo(path).path()));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  }
  /// Relative to the test's folder, in one text.
  std::string List(const QString& pattern) const { return Join(CFileSystemHelper::ListMatchingFiles(root + pattern)); }
  std::string Join(QStringList paths) const { return paths.replaceInStrings(root, "").join(" ").toStdString(); }

  QTemporaryDir folder;
  const QString root = folder.path() + "/";
};

/// Remembers what was asked and gives the same answer every time.
struct COperator : IOperator {
  EAnswer answer;
  QStringList& texts;
  COperator(EAnswer a, QStringList& t) : answer(a), texts(t) {}
  EAnswer Ask(EIcon, const QString& title, const QString& text, const std::vector<EAnswer>&) override {
    texts.append(title + ": " + text);
    return answer;
  }
};

}  // namespace

TEST_F(FileSystemHelper, FindsFilesByWildcards) {
  for (const char* name : {"2024/a/x.stl", "2024/b/x.stl", "2024/b/y.STL", "2024/.c/x.stl", "2024/x.stl",
                           "2025/a/x.stl", "2024/b/.x.stl"}) {
    MakeFile(name);
  }
  EXPECT_EQ(List("2024/*/x.stl"), "2024/a/x.stl 2024/b/x.stl");
  EXPECT_EQ(List("202?/a/?.s*l"), "2024/a/x.stl 2025/a/x.stl");
  EXPECT_EQ(List("2024\\b\\*"), "2024/b/x.stl 2024/b/y.STL");
  EXPECT_EQ(List("*"), "2024 2025");
  EXPECT_EQ(List("2024/*x*"), "2024/x.stl");
  EXPECT_EQ(List("2026/*"), "");
  EXPECT_EQ(List("2024/x.stl"), "2024/x.stl");
}

TEST_F(FileSystemHelper, NamesWithWildcardsAreNoPatterns) {
  for (const char* name : {"a*/x?.stl", "ab/x1.stl", "[a]/x.stl"}) MakeFile(name);
  EXPECT_EQ(List("*/x?.stl"), "a*/x?.stl ab/x1.stl");
  EXPECT_EQ(List("[a]/*"), "[a]/x.stl");
}

TEST_F(FileSystemHelper, SearchesTheLastDays) {
  for (const char* name : {"2024-03-01_a.stl", "2024-02-29_b.stl", "2024-02-28_c.stl", "24-3-1_d.stl", "2024-02/x"}) {
    MakeFile(name);
  }
  const QDate today(2024, 3, 1);
  const auto find = [&](const char* pattern, unsigned days, const CFileSystemHelper& helper = {}) {
    QStringList paths;
    const bool hasFound = helper.ExpandDatedPattern(root + pattern, days, paths, today);
    EXPECT_EQ(hasFound, !paths.isEmpty());
    return Join(paths);
  };
  EXPECT_EQ(find("{{year}}-{{month}}-{{day}}_{{*}}.stl", 2), "2024-03-01_a.stl 2024-02-29_b.stl");
  EXPECT_EQ(find("{{year}}-{{month}}-{{day}}_{{??}}.stl", 0), "") << "two characters, not any number";
  EXPECT_EQ(find("{{year}}-{{month}}-{{day}}_{{?}}.{{???}}", 0), "2024-03-01_a.stl");
  EXPECT_EQ(find("{{year}}-{{month}}", 60), "2024-02") << "each month once";
  EXPECT_EQ(find("2024-02", 1000000000), "2024-02");
  EXPECT_EQ(find("nothing", 5), "");
  CFileSystemHelper brief;
  brief.SetPatternOptions(false, false, false);
  EXPECT_EQ(find("{{year}}-{{month}}-{{day}}_{{+}}", 3, brief), "24-3-1_d.stl");
}

TEST_F(FileSystemHelper, ChecksPathsBeforeWriting) {
  MakeFile("file");
  EXPECT_EQ(CFileSystemHelper::CheckPath(root + "file", false), EPathStatus::FileExists);
  EXPECT_EQ(CFileSystemHelper::CheckPath(root, false), EPathStatus::IsFolder);
  EXPECT_EQ(CFileSystemHelper::CheckPath(root + "new/file", false), EPathStatus::Free);
  EXPECT_FALSE(QFile::exists(root + "new"));
  EXPECT_EQ(CFileSystemHelper::CheckPath(root + "new/file", true), EPathStatus::Free);
  EXPECT_TRUE(QFile::exists(root + "new"));
  EXPECT_EQ(CFileSystemHelper::CheckPath(root + "file/file", true), EPathStatus::FileError);
  EXPECT_EQ(CFileSystemHelper::GetPathStatusText(EPathStatus(7), "/a"), "Directory '/a' is read only!");
  EXPECT_EQ(CFileSystemHelper::GetPathStatusText(EPathStatus(13), "/a"), "Unknown error accessing path '/a'!");

  QString existing;
  EXPECT_TRUE(CFileSystemHelper::FindExistingAncestor(root + "new/a/b/c.stl", existing));
  EXPECT_EQ(QDir(existing), QDir(root + "new"));
  EXPECT_FALSE(CFileSystemHelper::FindExistingAncestor("", existing));
}

TEST_F(FileSystemHelper, AsksBeforeReplacing) {
  QStringList texts;
  SetOperator(std::make_unique<COperator>(EAnswer::No, texts));
  EXPECT_FALSE(CFileSystemHelper::ReportPathStatus(EPathStatus::FileExists, "/a.stl", true));
  EXPECT_FALSE(CFileSystemHelper::ReportPathStatus(EPathStatus::ExtensionNotAllowed, "/a/b.xyz", true));
  EXPECT_TRUE(CFileSystemHelper::ReportPathStatus(EPathStatus::Free, "/a.stl", true));
  EXPECT_TRUE(CFileSystemHelper::ReportPathStatus(EPathStatus::FileExists, "/a.stl", false));
  EXPECT_FALSE(CFileSystemHelper::ReportPathStatus(EPathStatus::IsFolder, "/a.stl", false));
  EXPECT_EQ(texts, (QStringList{"Warning: File '/a.stl' already exists.\nDou you want to replace it?",
                                "Error: File extension 'xyz' ist not allowed in path '/a/b.xyz'!"}));
  SetOperator(std::make_unique<COperator>(EAnswer::Yes, texts));
  EXPECT_TRUE(CFileSystemHelper::ReportPathStatus(EPathStatus::FileExists, "/a.stl", true));
  SetOperator(nullptr);
  EXPECT_EQ(Operator().Ask(EIcon::Warning, "", "", {EAnswer::Yes, EAnswer::No}), EAnswer::No);
}
