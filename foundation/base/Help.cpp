#include "foundation/base/Help.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QProcess>

#include "foundation/base/Exception.h"
#include "foundation/base/Text.h"

QString FindHelpPage(const QString& dataFolder, const QString& language, EHelpTopic topic) {
  const QString page = topic == EHelpTopic::Index ? "index" : QString::number(static_cast<uint32_t>(topic));
  for (const QString& name : {page, QString("index")}) {
    for (const QString& code : {language, QString("en")}) {
      const QString path = Text("%s/Help/VNBuilder (%s)/%s.html", dataFolder, code, name);
      if (QFileInfo::exists(path)) return QFileInfo(path).absoluteFilePath();
    }
  }
  throw CbException("The help file does not exist. Please re-install the product.");
}

void ShowHelp(const QString& dataFolder, const QString& language, EHelpTopic topic,
              std::function<void(const QString& message)> onFailure) {
  const QString page = FindHelpPage(dataFolder, language, topic);
  // QDesktopServices calls it a success as soon as xdg-open runs; only its exit code tells whether it found a browser.
  // The process has no parent, which would end it, and the browser with it, when this program ends.
  auto* const opener = new QProcess;
  const auto finish = [opener, page, onFailure = std::move(onFailure)](bool hasFailed) {
    if (hasFailed) onFailure("No browser could be started to show the help. You find it in this file:\n\n" + page);
    opener->deleteLater();
  };
  QObject::connect(opener, &QProcess::finished, [finish](int exitCode, QProcess::ExitStatus status) {
    finish(status == QProcess::NormalExit && exitCode != 0);
  });
  QObject::connect(opener, &QProcess::errorOccurred, [finish](QProcess::ProcessError error) {
    if (error == QProcess::FailedToStart) finish(true);
  });
  opener->setStandardInputFile(QProcess::nullDevice());
  opener->setProcessChannelMode(QProcess::ForwardedChannels);
  opener->start("xdg-open", {page});
}

bool RestartProgram() {
  // Without its arguments: a job that it was started for must not run twice.
  if (!QProcess::startDetached(QCoreApplication::applicationFilePath(), {})) return false;
  QCoreApplication::exit(-1);
  return true;
}
