#include "builder/reactivemfc/FileDialogs.h"

#include <QFileDialog>
#include <QHeaderView>
#include <QRegularExpression>
#include <QTreeView>
#include <algorithm>

#include "builder/reactivemfc/BrowseCtrl.h"
#include "builder/reactivemfc/Dialog.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/IdleLoop.h"
#include "builder/reactivemfc/MessageBoxDialog.h"
#include "builder/reactivemfc/MultiLineEditCtrl.h"

namespace ReactiveMFC {

namespace {

/// Qt takes the patterns from the brackets at the end.
QString ToNameFilter(const CBrowseCtrl::SFilter& filter) {
  static const QRegularExpression brackets("\\s*\\([^()]*\\)$");
  QString patterns = filter.Pattern;
  patterns.replace("*.*", "*").replace(';', ' ');
  return QString(filter.Description).remove(brackets) + " (" + patterns + ")";
}

/// Qt would take the end of "Platform 26.12" for an extension, and the dialogs of some desktops ask whether to replace
/// a file before it has got one.
QString AddExtension(const QString& path, const QString& extension, const QString& nameFilter) {
  const QString name = QFileInfo(path).fileName();
  const QString patterns = nameFilter.isEmpty() ? "*" : nameFilter.section('(', -1).chopped(1);
  const bool hasOne = name.contains('.') && QDir::match(patterns + " *." + extension, name);
  return hasOne || extension.isEmpty() ? path : path + '.' + extension;
}

/// Qt's own dialog, used where the desktop has none, gives size and type a few letters.
void FitColumns(QFileDialog& dialog) {
  const auto* const files = dialog.findChild<QTreeView*>();
  if (!files) return;
  QHeaderView& header = *files->header();
  header.setStretchLastSection(false);
  header.setSectionResizeMode(QHeaderView::ResizeToContents);
  header.setSectionResizeMode(0, QHeaderView::Stretch);  // the name
  dialog.resize(MapDialogUnits({440, 220}, dialog).boundedTo(GetLargestDialogSize(dialog)));
}

bool Confirm(QWidget* owner, const QString& path, unsigned options) {
  using M = KvMessageBoxDialog;
  const QFileInfo file(path);
  const auto ask = [&](const char* text, unsigned type) {
    return M::Show(owner, {}, file.fileName() + text, type) == M::Yes;
  };
  if (!file.exists()) {
    return !(options & PromptCreate) ||
           ask(" does not exist.\nDo you want to create it?", M::YesNoButtons | M::QuestionIcon);
  }
  if (options & NoReadOnly && !file.isWritable()) {
    ask(" is write-protected.\nPlease choose another file.", M::OkButton);
    return false;
  }
  return !(options & PromptOverwrite) ||
         ask(" already exists.\nDo you want to replace it?", M::YesNoButtons | M::SecondIsDefault);
}

}  // namespace

QStringList ShowFileDialog(EFileDialog mode, QWidget* owner, const QString& initialFolder, const QString& fileName,
                           const std::vector<CBrowseCtrl::SFilter>& filters, const QString& defaultExtension,
                           unsigned options) {
  EnsureIdleLoop();
  QFileDialog dialog(owner);
  const bool isOpen = mode == EFileDialog::Open;
  const bool isMultiSelect = isOpen && options & AllowMultiSelect;
  dialog.setAcceptMode(isOpen ? QFileDialog::AcceptOpen : QFileDialog::AcceptSave);
  dialog.setFileMode(isMultiSelect ? QFileDialog::ExistingFiles
                     : isOpen      ? QFileDialog::ExistingFile
                                   : QFileDialog::AnyFile);
  QStringList nameFilters;
  for (const auto& filter : filters) nameFilters << ToNameFilter(filter);
  if (!nameFilters.isEmpty()) dialog.setNameFilters(nameFilters);
  const QString extension = QString(defaultExtension).remove('*').remove('.');
  if (isOpen) {
    dialog.setDefaultSuffix(extension);
  } else {
    dialog.setOption(QFileDialog::DontConfirmOverwrite);  // `Confirm` does, when the name is complete
    options |= PromptOverwrite;
  }
  if (QFileInfo(initialFolder).isDir()) dialog.setDirectory(initialFolder);
  if (!fileName.isEmpty()) dialog.selectFile(fileName);
  FitColumns(dialog);

  while (dialog.exec() == QDialog::Accepted) {
    QStringList files = dialog.selectedFiles();
    if (!isOpen) {
      for (QString& file : files) file = AddExtension(file, extension, dialog.selectedNameFilter());
    }
    if (std::ranges::all_of(files, [&](const QString& file) { return Confirm(owner, file, options); })) return files;
  }
  return {};
}

bool ShowFolderDialog(QWidget* owner, const QString& initialFolder, QString& path) {
  EnsureIdleLoop();
  path.clear();
  QFileDialog dialog(owner);
  dialog.setFileMode(QFileDialog::Directory);
  dialog.setOption(QFileDialog::ShowDirsOnly);
  if (QFileInfo(initialFolder).isDir()) dialog.setDirectory(initialFolder);
  FitColumns(dialog);
  if (dialog.exec() == QDialog::Accepted) path = dialog.selectedFiles().value(0);
  return !path.isEmpty();
}

bool ShowStringDialog(QWidget* parent, const QString& title, QString& text, bool isMultiLine, bool hasCancel) {
  CDialog dialog(
      {.Caption = title, .Size = isMultiLine ? QSize(240, 110) : QSize(160, 0), .ResizeMode = EResize::Both});
  CFormLayout form(&dialog);
  CEditCtrl* line = nullptr;
  CMultiLineEditCtrl* lines = nullptr;
  if (isMultiLine) {
    lines = new CMultiLineEditCtrl;
    lines->SetValue(text);
    lines->selectAll();
    lines->setAccessibleName(title);
    form.Add(lines);
  } else {
    line = new CEditCtrl;
    line->SetValue(text);
    line->selectAll();
    line->setAccessibleName(title);
    form.Add(line);
  }
  form.AddButtons(dialog.MakeButtons("&OK", hasCancel ? "&Cancel" : QString()));

  if (!dialog.DoModal(parent)) return false;
  return line ? line->GetValue(text) : lines->GetValue(text);
}

}  // namespace ReactiveMFC
