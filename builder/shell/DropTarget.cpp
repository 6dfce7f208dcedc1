#include "builder/shell/DropTarget.h"

#include <QApplication>
#include <QDialog>
#include <QDropEvent>
#include <QFileInfo>
#include <QMimeData>
#include <QUrl>
#include <QWidget>

#include "builder/reactivemfc/IdleLoop.h"
#include "builder/reactivemfc/StateControl.h"
#include "builder/shell/DocumentCommands.h"

using namespace ReactiveMFC;

CDropTarget::CDropTarget(QWidget& window) : QObject(&window) {
  window.setAcceptDrops(true);
  qApp->installEventFilter(this);  // editors come and go
}

QStringList CDropTarget::GetDroppedFiles(const QMimeData& data) {
  QStringList files;
  for (const QUrl& url : data.urls()) {
    const QString path = url.toLocalFile();
    if (QFileInfo(path).suffix().compare("vnb", Qt::CaseInsensitive) == 0) files << path;
  }
  return files;
}

/// Floating panes belong to it, its dialogs do not.
bool CDropTarget::isInWindow(const QObject& receiver) const {
  if (!receiver.isWidgetType()) return false;
  const QObject* owner = &receiver;
  while (owner && owner != parent() && !qobject_cast<const QDialog*>(owner)) owner = owner->parent();
  return owner == parent();
}

bool CDropTarget::eventFilter(QObject* receiver, QEvent* event) {
  const QEvent::Type type = event->type();
  if (type != QEvent::DragEnter && type != QEvent::DragMove && type != QEvent::Drop) return false;
  auto& drop = static_cast<QDropEvent&>(*event);
  if (!isInWindow(*receiver) || !drop.mimeData()->hasUrls()) return false;
  // Other programs know nothing of a dialog that waits, or of work that has the state to itself.
  const bool isBusy = IsIdlePaused() || QApplication::activeModalWidget();
  const QStringList files = isBusy ? QStringList() : GetDroppedFiles(*drop.mimeData());
  if (type == QEvent::Drop) {
    // The file manager waits for the end of this event, and opening may ask the operator. A timer could fire in the
    // middle of a build step.
    PostponeInput([files] {
      for (const QString& file : files) RunGuarded([&] { OpenDocumentFile(file); });
    });
  }
  drop.setDropAction(Qt::CopyAction);  // the files stay where they are
  drop.setAccepted(!files.isEmpty());
  return true;
}
