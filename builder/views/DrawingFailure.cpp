#include "builder/views/DrawingFailure.h"

#include <iostream>
#include <set>
#include <string>

#include "builder/framework/Operator.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Text.h"
#include "foundation/graphics/Exception.h"

void ReportDrawingFailure(std::exception_ptr failure) try {
  std::rethrow_exception(failure);
} catch (const std::exception& reason) {
  static std::set<std::string> known;
  if (!known.insert(reason.what()).second) return;
  std::cerr << reason.what() << "\n";

  const auto* const ofDevice = dynamic_cast<const Graphics::CException*>(&reason);
  if (ofDevice && ofDevice->kind == Graphics::CException::DeviceLost) return;
  const QString text = Text("The 3D view cannot be drawn.\n\n%s", QString::fromUtf8(reason.what()));
  State().DispatchFunction([text](CVNBState&) { Operator().Ask(EIcon::Error, "Error", text); });
}
