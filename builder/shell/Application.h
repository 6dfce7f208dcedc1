#pragma once

#include <QStringList>
#include <memory>
#include <optional>

#include "builder/reactivemfc/IdleLoop.h"

class CMainFrame;
class CSpaceballAdvisor;

/// The program from its start to its end. Needs a QApplication around it.
///
///     QApplication qt(count, arguments);
///     CVNBApplication application;
///     if (const std::optional<int> exitCode = application.Start(qt.arguments().mid(1))) return *exitCode;
///     return qt.exec();
class CVNBApplication {
 public:
  CVNBApplication();
  ~CVNBApplication();

  /// Shows the main window, or returns the exit code when the program has to end: the operator has been told why.
  std::optional<int> Start(const QStringList& arguments);
  CMainFrame& GetMainFrame() { return *mainFrame_; }

 private:
  ReactiveMFC::EIdle OnIdle();

  std::unique_ptr<CMainFrame> mainFrame_;
  std::unique_ptr<CSpaceballAdvisor> spaceballAdvisor_;
};
