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

}  // namespace ReactiveMFC
