// The start of every test program. Whether ctest or a developer starts it, it neither reads nor changes the user's
// settings, and does not depend on his language, fonts or desktop. Programs that a test starts inherit all of it.

#include <gmock/gmock.h>

#include <QDir>
#include <QProcessEnvironment>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <cstdlib>
#include <iostream>

namespace {

/// Language, fonts, display, screen scaling, theme, session manager and proxies.
void ForgetDesktop() {
  const QRegularExpression ofTheDesktop(
      "^(LANG|LANGUAGE|LC_.*|XDG_.*|QT_(QPA|SCALE|SCREEN|FONT|STYLE|IM)_.*|DESKTOP_SESSION|SESSION_MANAGER|"
      "(WAYLAND_)?DISPLAY|(?i:(https?|all)_proxy))$");
  for (const QString& name : QProcessEnvironment::systemEnvironment().keys().filter(ofTheDesktop)) {
    qunsetenv(qPrintable(name));
  }
  qputenv("LANG", "C.UTF-8");
  qputenv("FONTCONFIG_FILE", VNB_TEST_FONTS);
  qputenv("QT_QPA_PLATFORM", "offscreen");
}

void MoveInto(const QDir& home) {
  qputenv("HOME", QFile::encodeName(home.path()));
  // Temporary files go with the home, also those of a child that a test has killed.
  for (const auto& [variable, folder] : {std::pair{"XDG_CONFIG_HOME", "config"},
                                         {"XDG_DATA_HOME", "data"},
                                         {"XDG_RUNTIME_DIR", "run"},
                                         {"TMPDIR", "tmp"}}) {
    home.mkdir(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    qputenv(variable, QFile::encodeName(home.filePath(folder)));
  }
  qputenv("XDG_CACHE_HOME", VNB_TEST_CACHE);  // compiled shaders and the list of fonts are worth keeping
}

}  // namespace

int main(int count, char** arguments) {
  ForgetDesktop();
  static const QTemporaryDir home(QDir::temp().filePath("vnb-tests"));  // outlives what the tests leave to the exit
  if (!home.isValid()) {
    std::cerr << "No home for the tests: " << home.errorString().toStdString() << "\n";
    return EXIT_FAILURE;
  }
  MoveInto(home.path());

  testing::InitGoogleMock(&count, arguments);
  return RUN_ALL_TESTS();
}
