#include "builder/reactivemfc/CrashHandler.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <csignal>
#include <stdexcept>
#include <thread>

#include "foundation/base/FileSystem.h"
#include "tests/support/WidgetApplication.h"

namespace {

constexpr char c_patient[] = "Erika Mustermann";

[[gnu::noipa]] void WriteThrough(volatile int* pointer) { *pointer = 1; }

[[gnu::noipa]] int Recurse(int depth) {
  volatile int frame[64] = {depth};
  return depth < 0 ? 0 : Recurse(depth + 1) + frame[0];
}

[[gnu::noipa]] void ThrowUncaught() { throw std::runtime_error(c_patient); }

QByteArray Read(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

std::string RunTool(const QString& program, const QStringList& arguments) {
  QProcess process;
  process.start(program, arguments);
  process.waitForFinished(-1);
  return process.readAllStandardOutput().toStdString();
}

struct SCrash {
  const char* function;
  void (*cause)();
  int signal;
};

struct CrashHandlerDeathTest : testing::TestWithParam<SCrash> {};

}  // namespace

TEST_P(CrashHandlerDeathTest, LeavesADumpThatNamesTheFunction) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "there is no handler under the sanitizers";
#endif
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // the child runs this test anew, up to its crash
  constexpr char c_folderVariable[] = "VNB_TEST_CRASH_FOLDER";
  if (qEnvironmentVariableIsEmpty(c_folderVariable)) {
    QTemporaryDir made;
    made.setAutoRemove(false);
    qputenv(c_folderVariable, made.path().toUtf8());
  }
  QDir folder(qEnvironmentVariable(c_folderVariable));
  const QString reporter = folder.filePath("reporter"), told = folder.filePath("told");
  KvFileSystem::ReplaceFile(reporter,
                            "#!/bin/sh\ncd \"${0%/*}\"; printf %s \"$VNB_CRASH_DUMP$*\" > part; mv part told\n");
  QFile::setPermissions(reporter, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  const auto crash = [&] {
    const rlimit noCoreFile{};
    setrlimit(RLIMIT_CORE, &noCoreFile);
    ReactiveMFC::InstallCrashHandler(folder.filePath("Test.exe."), reporter, [] { return "Card 7"; });
    GetParam().cause();
  };
  EXPECT_EXIT(crash(), testing::KilledBySignal(GetParam().signal), "");
  qunsetenv(c_folderVariable);

  EnsureWidgetApplication();
  EXPECT_TRUE(QTest::qWaitFor([&] { return QFile::exists(told); }, 60'000));
  const QString dump = Read(Read(told));
  const QString program = QCoreApplication::applicationFilePath();
  QStringList addresses;
  QString buildId = "none";
  for (const QString& line : dump.split('\n')) {
    if (line.startsWith(program + " +")) addresses << line.section('+', -1);
    if (line.endsWith(' ' + program)) buildId = line.section(' ', 1, 1);
  }
  EXPECT_THAT(RunTool("addr2line", QStringList{"-f", "-C", "-e", program, "0"} + addresses),
              testing::HasSubstr(GetParam().function))
      << dump.toStdString();
  EXPECT_THAT(RunTool("readelf", {"-n", program}), testing::HasSubstr("Build ID: " + buildId.toStdString() + "\n"));
  EXPECT_TRUE(dump.contains("\nrenderer: Card 7\n"));
  EXPECT_FALSE(dump.contains(c_patient));
  folder.removeRecursively();
}

INSTANTIATE_TEST_SUITE_P(, CrashHandlerDeathTest,
                         testing::Values(SCrash{"WriteThrough", [] { WriteThrough(nullptr); }, SIGSEGV},
                                         SCrash{"Recurse", [] { std::thread(Recurse, 0).join(); }, SIGSEGV},
                                         SCrash{"ThrowUncaught", [] { std::thread(ThrowUncaught).join(); }, SIGABRT}),
                         [](const auto& test) { return test.param.function; });
