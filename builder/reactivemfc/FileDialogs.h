#pragma once

#include <QStringList>
#include <vector>

#include "builder/reactivemfc/BrowseCtrl.h"

namespace ReactiveMFC {

enum class EFileDialog { Open, Save };
enum EFileDialogOption : unsigned {
  FileMustExist = 0x002,
  NoReadOnly = 0x010,
  AllowMultiSelect = 0x020,
  PromptCreate = 0x100,
  PromptOverwrite = 0x200,
};

/// Asks for files to open or for one to save. None: cancelled. Folders and names may be empty or missing. A name
/// without extension gets the default one ("*.vnb", ".vnb" and "vnb" are the same), and so does a name to save under
/// that the chosen filter would not show. Saving always asks before a file is replaced.
QStringList ShowFileDialog(EFileDialog mode, QWidget* owner, const QString& initialFolder, const QString& fileName,
                           const std::vector<CBrowseCtrl::SFilter>& filters, const QString& defaultExtension = {},
                           unsigned options = 0);

/// Asks for a folder. False: cancelled; the path is empty then.
bool ShowFolderDialog(QWidget* owner, const QString& initialFolder, QString& path);

/// Lets the operator edit a text, in several lines or one. False: cancelled; the text is unchanged then.
bool ShowStringDialog(QWidget* parent, const QString& title, QString& text, bool isMultiLine, bool hasCancel = true);

}  // namespace ReactiveMFC
