#include "builder/shell/CommandLineArguments.h"

#include "builder/erplink/Transport.h"
#include "builder/framework/Operator.h"
#include "foundation/base/Text.h"

namespace {

/// The name behind the dash; empty for a plain argument. Paths begin with a slash, so that stands for the one known
/// flag alone.
QString GetFlag(const QString& argument) {
  const QString flag = argument.toLower();
  if (flag == "/execute") return "execute";
  return flag.startsWith("--") ? flag.mid(2) : flag.startsWith('-') ? flag.mid(1) : QString();
}

void Warn(const QString& text) { Operator().Ask(EIcon::Warning, "VNBuilder", text); }

}  // namespace

CCommandLineArguments::CCommandLineArguments(const QStringList& arguments) {
  bool isSourceNext = false;
  for (qsizetype i = 0; i < arguments.size(); ++i) {
    const QString flag = GetFlag(arguments[i]);
    const bool isSource = isSourceNext && flag.isEmpty();
    isSourceNext = flag == "execute";
    if (isSource) {
      MessageSource = ERPLink::MakeAbsoluteSource(arguments[i]);
    } else if (!flag.isEmpty() && !isSourceNext) {
      Warn(Text("Unknown command line flag '%s'.", flag));
    } else if (flag.isEmpty() && i + 1 == arguments.size()) {
      FileName = arguments[i];
    } else if (flag.isEmpty()) {
      Warn(Text("Unexpected command line argument '%s'.", arguments[i]));
    }
  }
}
