#include "builder/reactivemfc/BrowseCtrl.h"

#include <QDir>
#include <QStringList>
#include <QToolButton>

#include "builder/reactivemfc/FileDialogs.h"
#include "builder/reactivemfc/StateControl.h"
#include "foundation/base/FileSystem.h"

namespace ReactiveMFC {

CBrowseCtrl::CBrowseCtrl(const Settings& settings)
    : CEditCtrl({.ReadOnly = settings.ReadOnly}), browse_(settings), button_(new QToolButton(this)) {
  button_->setText("...");
  button_->setAutoRaise(true);
  button_->setCursor(Qt::ArrowCursor);
  button_->setFocusPolicy(Qt::StrongFocus);
  button_->setAccessibleName("Browse");
  button_->setToolTip("Browse...");
  connect(button_, &QToolButton::clicked, this, [this] { RunGuarded([this] { Browse(); }); });
  SetReadOnly(settings.ReadOnly);
}

void CBrowseCtrl::SetReadOnly(bool isReadOnly) {
  CEditCtrl::SetReadOnly(isReadOnly);
  button_->setVisible(!isReadOnly);
  setTextMargins(0, 0, isReadOnly ? 0 : button_->sizeHint().width(), 0);
}

void CBrowseCtrl::resizeEvent(QResizeEvent* event) {
  CEditCtrl::resizeEvent(event);
  const int width = button_->sizeHint().width();
  button_->setGeometry(rect().right() - width, 1, width, height() - 2);
}

QString CBrowseCtrl::MakeFieldText(const QString& chosenPath, const QString& baseFolder, bool wasRelative) {
  if (!wasRelative || baseFolder.isEmpty()) return chosenPath;
  const QString folder = baseFolder.endsWith('/') ? baseFolder : baseFolder + '/';
  return chosenPath.startsWith(folder) ? chosenPath.mid(folder.size()) : chosenPath;
}

void CBrowseCtrl::Browse() {
  const QPointer<CBrowseCtrl> self(this);  // dialogs run the event loop
  if (browse_.BrowseKind == Callback) {
    if (const auto callback = browse_.OnBrowse) callback();
    if (self) setFocus();
    return;
  }
  const QString present = KvFileSystem::FromForeign(text());
  const QString base = KvFileSystem::FromForeign(browse_.BaseFolder);
  const bool isRelative = QDir::isRelativePath(present);
  QString chosen;
  if (browse_.BrowseKind == Folder) {
    ShowFolderDialog(this, present.isEmpty() ? base : present, chosen);
  } else {
    const QString start = isRelative ? base : KvFileSystem::SplitPath(present).folder;
    const QStringList files = ShowFileDialog(browse_.BrowseKind == OpenFile ? EFileDialog::Open : EFileDialog::Save,
                                             this, start, present, browse_.Filters, browse_.DefaultExtension);
    if (files.size() == 1) chosen = MakeFieldText(files.front(), base, isRelative);
  }
  if (!self) return;
  setFocus();
  if (chosen.isEmpty()) return;
  setText(chosen);
  setModified(true);
  setEdited();
}

}  // namespace ReactiveMFC
