#pragma once

#include "builder/reactivemfc/Dialog.h"

namespace ReactiveMFC {

/// Says what program this is, which version, and whose.
class CAboutDialog : public CDialog {
 public:
  struct Settings {
    CDialog::Settings Dialog;
    QString Logo, SidePicture;  // see Icons.h
    QString Url, UrlTooltip;
    QString ProductName, Version, Notice;
  };
  explicit CAboutDialog(const Settings& settings);
};

/// "6.0.4", or "6.0.4 Beta 12".
QString GetProductVersionString();
/// "Vantrel Builder 6.0.4"
QString GetProductTitle();

}  // namespace ReactiveMFC
