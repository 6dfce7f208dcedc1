#include "foundation/base/Help.h"

#include <QCoreApplication>
#include <QDesktopServices>
#include <QFileInfo>
#include <QProcess>
#include <QUrl>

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

void ShowHelp(const QString& dataFolder, const QString& language, EHelpTopic topic) {
  const QString page = FindHelpPage(dataFolder, language, topic);
  if (!QDesktopServices::openUrl(QUrl::fromLocalFile(page))) {
    throw CbException("There is no browser to show the help:\n\n" + page);
  }
}

bool RestartProgram() {
  // Without its arguments: a job that it was started for must not run twice.
  if (!QProcess::startDetached(QCoreApplication::applicationFilePath(), {})) return false;
  QCoreApplication::exit(-1);
  return true;
}
