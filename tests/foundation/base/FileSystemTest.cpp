#include "foundation/base/FileSystem.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/fsuid.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDir>
#include <QSize>
#include <QTemporaryDir>

#include "foundation/base/Exception.h"
#include "foundation/base/Help.h"
#include "foundation/base/OptionStore.h"
#include "tests/support/FullDisk.h"

namespace {

using namespace KvFileSystem;

void WriteFile(const QString& path, const QByteArray& content) {
  QFile file(path);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  file.write(content);
}
QByteArray ReadFile(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("<missing>");
}

struct FileSystem : testing::Test {
  QTemporaryDir folder;
  QString At(const char* name) const { return folder.filePath(name); }
};

TEST_F(FileSystem, TakesPathsApart) {
  EXPECT_EQ(FromForeign("C:\\Data\\..\\x"), "C:/x");
  const struct {
    const char *path, *folder, *title, *extension;
  } c_cases[] = {{"/a/b.c/d.tar.gz", "/a/b.c/", "d.tar", "gz"}, {"/a/b.c/d", "/a/b.c/", "d", ""}, {"x", "", "x", ""}};
  for (const auto& c : c_cases) {
    const SPathParts parts = SplitPath(c.path);
    EXPECT_EQ(parts.folder, c.folder) << c.path;
    EXPECT_EQ(parts.title, c.title) << c.path;
    EXPECT_EQ(parts.extension, c.extension) << c.path;
  }
  EXPECT_EQ(GetFolderParent("/a/b/"), "/a/");
  EXPECT_EQ(GetFolderParent("/a"), "/");
  EXPECT_EQ(GetFolderParent("/"), "");
}

TEST_F(FileSystem, NeverLosesAFileWhenMoving) {
  WriteFile(At("a"), "A");
  WriteFile(At("b"), "B");
  EXPECT_THROW(MoveFile(At("a"), At("b")), CbExceptionStream);
  MoveFile(At("a"), At("c"));
  EXPECT_EQ(ReadFile(At("b")), "B");
  EXPECT_EQ(ReadFile(At("c")), "A");
  const QString elsewhere = QString("/dev/shm/vnb-move-%1").arg(getpid());  // usually another file system
  if (QDir("/dev/shm").exists()) {
    MoveFile(At("c"), elsewhere);
    EXPECT_THROW(MoveFile(At("b"), elsewhere), CbExceptionStream);
    EXPECT_EQ(ReadFile(elsewhere), "A");
    EXPECT_EQ(QDir("/dev/shm").entryList({"vnb-move-*.part"}).size(), 0);
    QFile::remove(elsewhere);
  }
  EXPECT_EQ(ReadFile(At("b")), "B");

  AppendFile(At("b"), At("new"));
  AppendFile(At("b"), At("new"));
  AppendFile(At("new"), At("new"));
  EXPECT_EQ(ReadFile(At("new")), "BBBB");
  EXPECT_THROW(AppendFile(At("missing"), At("new")), CbExceptionStream);
}

TEST_F(FileSystem, LeavesNoCopyOfAFileThatCannotBeMoved) {
  const QTemporaryDir locked("/dev/shm/vnb-locked");  // usually another file system
  if (!locked.isValid()) GTEST_SKIP();
  WriteFile(locked.filePath("a"), "A");
  chmod(qPrintable(locked.filePath("a")), 0644);
  chmod(qPrintable(locked.path()), 0555);
  chmod(qPrintable(folder.path()), 0777);
  const int user = setfsuid(65534);  // root may remove anything; for others this does nothing
  EXPECT_THROW(MoveFile(locked.filePath("a"), At("a")), CbExceptionStream);
  setfsuid(uid_t(user));
  chmod(qPrintable(locked.path()), 0700);
  EXPECT_EQ(ReadFile(locked.filePath("a")), "A");
  EXPECT_TRUE(ListFolder(folder.path()).empty());
}

TEST_F(FileSystem, KeepsTheOldFileWhenTheDiskIsFull) {
  WriteFile(At("a"), "old");
  for (const int size : {10, 100'000}) {  // Qt collects small pieces, and writes large ones at once
    const auto replace = [&] {
      const CFullDisk disk(5);
      ReplaceFile(At("a"), QByteArray(size, 'x'));
    };
    EXPECT_THAT(replace, testing::ThrowsMessage<CbExceptionStream>(testing::StrEq(CFullDisk::c_reason))) << size;
  }
  EXPECT_EQ(ReadFile(At("a")), "old");
  EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 1);

  ReplaceFile(At("a"), "something new");
  EXPECT_EQ(ReadFile(At("a")), "something new");
}

TEST_F(FileSystem, KeepsTheOldFileWhenTheNewOneDoesNotReachTheDisk) {
  WriteFile(At("a"), "old");
  const auto write = [](QFileDevice& file) {
    ASSERT_TRUE(file.write("new") == 3 && file.flush());
    // A handle that only names the file: it can still be put in place, but waiting for its content fails.
    const int name = open(("/proc/self/fd/" + std::to_string(file.handle())).c_str(), O_PATH);
    ASSERT_EQ(dup2(name, file.handle()), file.handle());
    close(name);
  };
  EXPECT_THROW(ReplaceFile(At("a"), write), CbExceptionStream);
  EXPECT_EQ(ReadFile(At("a")), "old");
}

TEST_F(FileSystem, KeepsTheOptionsOnAFullDisk) {
  qputenv("XDG_CONFIG_HOME", QFile::encodeName(folder.path()));
  const QVariantMap values = {{"DataPath", "/a=b, c/ "},
                              {"Lines", "1\n2"},
                              {"Like another", "@Base64(AAAA)"},
                              {"GUI 6.0/Size", QSize(3, 4)},
                              {"GUI 6.0/More/Bytes", QByteArray(2000, '\0')},
                              {"Recent", QStringList{"ä", "b"}}};
  for (const QString& key : values.keys()) OptionStore::Open()->setValue(key, values[key]);

  const int lockFile = 500;
  const bool isWritten = (CFullDisk(lockFile), OptionStore::Write("Other", {{"a", true}}));
  EXPECT_FALSE(isWritten);

  // As the next run finds them: this one has them in memory.
  const auto store = OptionStore::Open();
  ASSERT_TRUE(QFile::copy(store->fileName(), At("next.ini")));
  const QSettings next(At("next.ini"), store->format());
  for (const QString& key : values.keys()) EXPECT_EQ(next.value(key), values[key]) << key.toStdString();
}

TEST_F(FileSystem, InterpretsTheEnvironment) {
  qputenv("VNB_TEST", "x%VNB_TEST%");
  EXPECT_EQ(InterpretEnvironment("100%|%VNB_TEST%|%VNB_NONE%VNB_TEST%|%"), "100%|x%VNB_TEST%|%VNB_NONEx%VNB_TEST%|%");
}

TEST_F(FileSystem, TellsWhatStandsInTheWay) {
  WriteFile(At("file"), "1");
  EXPECT_EQ(GetFileCode(At("new")), EFileCode::Free);
  EXPECT_EQ(GetFileCode(At("file")), EFileCode::WritableFile);
  EXPECT_EQ(GetFileCode(folder.path()), EFileCode::Folder);
  EXPECT_EQ(GetFileCode(At("sub/new")), EFileCode::Free);
  EXPECT_FALSE(QDir(At("sub")).exists());
  EXPECT_EQ(GetFileCode(At("sub/new"), true), EFileCode::Free);
  EXPECT_TRUE(QDir(At("sub")).exists());
  EXPECT_EQ(GetFileCode(At("file/new"), true), EFileCode::Error);
}

TEST_F(FileSystem, LocksAgainstASecondOpener) {
  auto first = OpenExclusively(At("log"), QIODevice::WriteOnly);
  ASSERT_TRUE(first);
  first->write("kept");
  first->flush();
  EXPECT_FALSE(OpenExclusively(At("log"), QIODevice::WriteOnly));
  EXPECT_EQ(ReadFile(At("log")), "kept");
  first.reset();
  EXPECT_TRUE(OpenExclusively(At("log"), QIODevice::WriteOnly));
  EXPECT_EQ(ReadFile(At("log")), "");
}

TEST_F(FileSystem, KeepsTheUsersDataPrivate) {
  qputenv("XDG_DATA_HOME", QFile::encodeName(folder.path()));
  const QString path = GetSpecialFolder(ESpecialFolder::UserData);
  EXPECT_EQ(path, folder.path() + "/Quelb/VNBuilder/");
  struct stat info{};
  ASSERT_EQ(stat(QFile::encodeName(path).constData(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0700u);
}

TEST_F(FileSystem, StoresOptionsWithTheirTypes) {
  qputenv("XDG_CONFIG_HOME", QFile::encodeName(folder.path()));
  const OptionStore::Options options = {{"VNB.Local.Name", QString("a;b, \\\"ü\"")},
                                        {"VNB.Local.Factor", 0.1f},
                                        {"VNB.Local.On", true},
                                        {"VNB.Local.Count", 4000000000u}};
  ASSERT_TRUE(OptionStore::Write("Settings", {{"old", 1}}));
  ASSERT_TRUE(OptionStore::Write("Settings", options));
  EXPECT_EQ(OptionStore::Read("Settings"), options);

  OptionStore::Open()->setValue("Settings/typeless", 1);
  OptionStore::Open()->setValue("Settings/unknown___TYPE", 99);
  OptionStore::Open()->setValue("Settings/empty___TYPE", 8);
  OptionStore::Options expected = options;
  expected["empty"] = QString();
  EXPECT_EQ(OptionStore::Read("Settings"), expected);
}

TEST_F(FileSystem, TakesOnlyAProtectedServiceAddress) {
  const std::pair<QByteArray, QString> cases[] = {{"", ""},
                                                  {"https://service.example/v?a=b/", "https://service.example/v?a=b/"},
                                                  {"http://127.0.0.1:8000", "http://127.0.0.1:8000/"},
                                                  {"http://service.example", ""},
                                                  {"http://127.0.0.1@service.example", ""},
                                                  {"file:///tmp", ""}};
  for (const auto& [written, taken] : cases) {
    WriteFile(At("VNS.ini"), "[VNS]\nservice=" + written);
    EXPECT_EQ(OptionStore::GetServiceAddress(folder.path()), taken) << written.data();
  }
}

TEST_F(FileSystem, FindsTheInstalledData) {
  EXPECT_EQ(OptionStore::GetInstalledDataFolder(folder.path()), folder.path() + "/");
  WriteFile(At("VNS.ini"), "[Other]\r\ndata=wrong\r\n[VNS]\r\nData = ..\\share\\vnb\r\n");
  EXPECT_EQ(OptionStore::GetInstalledDataFolder(folder.path()), QDir::cleanPath(At("../share/vnb")) + "/");
  WriteFile(At("VNS.ini"), QByteArray("[VNS]\ndata=share") + '\0' + "rest");
  EXPECT_EQ(OptionStore::GetInstalledDataFolder(folder.path()), At("share") + "/");

  QDir().mkpath(At("Help/VNBuilder (en)"));
  EXPECT_THROW(FindHelpPage(folder.path(), "de", EHelpTopic{7}), CbException);
  WriteFile(At("Help/VNBuilder (en)/index.html"), "");
  WriteFile(At("Help/VNBuilder (en)/7.html"), "");
  EXPECT_EQ(FindHelpPage(folder.path(), "de", EHelpTopic{7}), At("Help/VNBuilder (en)/7.html"));
  EXPECT_EQ(FindHelpPage(folder.path(), "de", EHelpTopic{8}), At("Help/VNBuilder (en)/index.html"));
}

}  // namespace
