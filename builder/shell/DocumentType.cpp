#include "builder/shell/DocumentType.h"

#include <QDir>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>

#include "foundation/base/Exception.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/Text.h"

namespace {

constexpr char c_type[] = R"(<?xml version="1.0" encoding="UTF-8"?>
<mime-info xmlns="http://www.freedesktop.org/standards/shared-mime-info">
  <mime-type type="application/x-vnbuilder-document">
    <comment>VNBuilder.Document</comment>
    <glob pattern="*.vnb"/>
  </mime-type>
</mime-info>
)";

constexpr char c_entry[] = R"([Desktop Entry]
Type=Application
Name=Vantrel Builder
Exec=%s
MimeType=application/x-vnbuilder-document;
NoDisplay=true
)";

/// The desktop takes escapes away twice: from the value of the key, and then from the quoted path.
QString MakeCommand(QString program) {
  program.replace(QRegularExpression(R"((["`$\\]))"), R"(\\1)");
  return '"' + program.replace("\\", "\\\\").replace("\n", "\\n").replace("%", "%%") + "\" %f";
}

/// Whether the file is another one now.
bool Update(const QString& path, const QByteArray& content) {
  if (QFile file(path); file.open(QIODevice::ReadOnly) && file.readAll() == content) return false;
  QDir().mkpath(QFileInfo(path).path());
  try {
    KvFileSystem::ReplaceFile(path, content);
  } catch (const CbExceptionStream&) {
    return false;  // the program works without it
  }
  return true;
}

void RenewIndex(const QString& tool, const QString& folder) {
  QProcess process;
  process.setProgram(tool);
  process.setArguments({folder});
  process.setStandardOutputFile(QProcess::nullDevice());
  process.setStandardErrorFile(QProcess::nullDevice());
  process.startDetached();
}

}  // namespace

void RegisterDocumentType(const QString& program) {
  const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
  if (Update(data + "/mime/packages/VNBuilder.xml", c_type)) RenewIndex("update-mime-database", data + "/mime");
  if (Update(data + "/applications/VNBuilder.desktop", Text(c_entry, MakeCommand(program)).toUtf8())) {
    RenewIndex("update-desktop-database", data + "/applications");
  }
}
