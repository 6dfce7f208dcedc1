#include <QApplication>

#include "builder/shell/Application.h"

int main(int count, char** arguments) {
  QApplication qt(count, arguments);
  CVNBApplication application;
  if (const std::optional<int> exitCode = application.Start(qt.arguments().mid(1))) return *exitCode;
  return qt.exec();
}
