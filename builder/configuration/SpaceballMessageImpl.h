#pragma once

#include "builder/reactivemfc/Dialog.h"

namespace vns {

/// Tells the operator that the 3D mouse which the settings ask for is not there, and what to do about it.
class CSpaceballMessageImpl : public ReactiveMFC::CDialog {
 public:
  /// Returns when the operator has closed it. The picture is the name of an icon.
  static void Show(QWidget* parent, const QString& picture) { CSpaceballMessageImpl(picture).DoModal(parent); }

 private:
  explicit CSpaceballMessageImpl(const QString& picture);
};

}  // namespace vns
