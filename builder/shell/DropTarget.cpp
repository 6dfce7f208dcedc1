#include "builder/shell/DropTarget.h"

#include <QApplication>
#include <QDropEvent>
#include <QFileInfo>
#include <QMimeData>
#include <QTimer>
#include <QUrl>
#include <QWidget>

#include "builder/reactivemfc/IdleLoop.h"
#include "builder/reactivemfc/StateControl.h"
#include "builder/shell/DocumentCommands.h"

using namespace ReactiveMFC;

CDropTarget::CDropTarget(QWidget& window) : QObject(&window) {
  window.setAcceptDrops(true);
  window.installEventFilter(this);
}

QStringList CDropTarget::GetDroppedFiles(const QMimeData& data) {
  QStringList files;
  for (const QUrl& url : data.urls()) {
    const QString path = url.toLocalFile();
    if (QFileInfo(path).suffix().compare("vnb", Qt::CaseInsensitive) == 0) files << path;
  }
  return files;
}

bool CDropTarget::eventFilter(QObject* window, QEvent* event) {
  if (event->type() != QEvent::DragEnter && event->type() != QEvent::Drop) return QObject::eventFilter(window, event);
  auto& drop = static_cast<QDropEvent&>(*event);
  // Other programs know nothing of a dialog that waits, or of work that has the state to itself.
  const bool isBusy = IsIdlePaused() || QApplication::activeModalWidget();
  const QStringList files = isBusy ? QStringList() : GetDroppedFiles(*drop.mimeData());
  if (event->type() == QEvent::Drop) {
    // The file manager waits for the end of this event, and opening may ask the operator.
    QTimer::singleShot(0, this, [files] {
      for (const QString& file : files) RunGuarded([&] { OpenDocumentFile(file); });
    });
  }
  drop.setDropAction(Qt::CopyAction);  // the files stay where they are
  drop.setAccepted(!files.isEmpty());
  return true;
}
