#pragma once

#include <QObject>
#include <QStringList>

class QMimeData;

/// Opens platform documents that are dropped onto the window. Everything else is refused while it is dragged.
/// That holds over its fields too, which would take the path of a file for text.
class CDropTarget : public QObject {
 public:
  explicit CDropTarget(QWidget& window);

  /// The platform documents among what is dragged.
  static QStringList GetDroppedFiles(const QMimeData&);

 protected:
  bool eventFilter(QObject*, QEvent*) override;

 private:
  bool isInWindow(const QObject& receiver) const;
};
