#pragma once

#include <functional>
#include <vector>

#include "builder/reactivemfc/EditCtrl.h"

class QToolButton;

namespace ReactiveMFC {

/// A text that names a file or folder, with a button that lets the operator choose it.
class CBrowseCtrl : public CEditCtrl {
 public:
  enum EBrowseKind { Callback, OpenFile, SaveFile, Folder };
  struct SFilter {
    QString Description, Pattern;  // "ERP-Link Files", "*.xml"
  };
  struct Settings {
    EBrowseKind BrowseKind = OpenFile;
    std::function<void()> OnBrowse;  // for `Callback`
    QString BaseFolder;              // relative paths start here, and so does an empty field
    std::vector<SFilter> Filters = {{"All Files", "*.*"}};
    QString DefaultExtension;
    bool ReadOnly = false;
  };
  explicit CBrowseCtrl(const Settings& settings);

  void SetReadOnly(bool isReadOnly);
  /// What the button does.
  void Browse();

  /// The path as the field shows it after a choice: relative when it was and still can be.
  static QString MakeFieldText(const QString& chosenPath, const QString& baseFolder, bool wasRelative);

 protected:
  void resizeEvent(QResizeEvent*) override;

 private:
  const Settings browse_;
  QToolButton* const button_;
};

}  // namespace ReactiveMFC
