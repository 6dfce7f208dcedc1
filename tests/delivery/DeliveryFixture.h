#pragma once

#include <gtest/gtest.h>

#include <QDeadlineTimer>
#include <QDir>
#include <QTemporaryDir>
#include <QThread>
#include <functional>

#include "builder/state/DataDirectory.h"
#include "builder/state/PrinterCatalogue.h"
#include "builder/state/VNBState.h"
#include "foundation/base/FileSystem.h"

/// A user of his own for the programs that a test starts.
class CDeliveryTest : public testing::Test {
 protected:
  CDeliveryTest() {
    qputenv("XDG_CONFIG_HOME", Path("config").toUtf8());
    qputenv("XDG_DATA_HOME", Path("data").toUtf8());
  }

  QString Path(const QString& name) const { return folder_.filePath(name); }

  /// What the first start leaves behind: a data directory with preferences and a printer.
  void PrepareHomeFolder() const {
    CVNBState state;
    state.Registry.DataPath = Path(c_dataDirectoryName);
    state.Registry.LocalSettings.Modify().Set(VNB::LocalSettings::InputSupport::SpaceballEnabled, false);
    state.StoreRegistry();
    FillPredefinedPrinterTable(state.Preferences);
    state.Preferences.GetOrAddPrinter("MAX") =
        *state.Preferences.FindPredefinedPrinterCompany("Asiga")->FindPrinter("MAX");
    state.Preferences.DefaultPrinter = "MAX";
    const QString preferences = GetDefaultPreferencesFilePath(state.Registry.DataPath);
    QDir().mkpath(QFileInfo(preferences).path());
    state.SavePreferences(preferences);
    ASSERT_TRUE(QFile::exists(preferences));
  }

  /// The file of the job 4711.
  QString WriteJob() const {
    KvFileSystem::ReplaceFile(Path("job.xml"),
                              "<erp_link version='6.0'><messages><message_start_building><id>4711</id>"
                              "<printer><name>MAX</name></printer><material><name/><lot_number/></material>"
                              "<response_channel><file>" +
                                  Path("replies.xml").toUtf8() +
                                  "</file></response_channel>"
                                  "</message_start_building></messages></erp_link>");
    return Path("job.xml");
  }
  QByteArray ReadReplies() const {
    QFile file(Path("replies.xml"));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
  }

  /// False when it has not come true even by the measure of a slow and busy machine.
  static bool WaitUntil(const std::function<bool()>& isTrue) {
    constexpr std::chrono::minutes c_patience{2};
    constexpr int c_pollMilliseconds = 50;
    for (const QDeadlineTimer deadline(c_patience); !deadline.hasExpired(); QThread::msleep(c_pollMilliseconds)) {
      if (isTrue()) return true;
    }
    return false;
  }

 private:
  QTemporaryDir folder_;
};
