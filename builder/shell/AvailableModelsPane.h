#pragma once

#include <QTimer>
#include <memory>

#include "builder/framework/StateManager.h"
#include "builder/reactivemfc/DockablePane.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/ListCtrl.h"

class CAvailableModelsPreview3DScene;
class CCommands;
class CVNBState;

/// Where the operator looks for model files, by typing or with a barcode scanner. Enter confirms; the arrow keys and
/// Tab lead into the list.
class CAvailableModelsFilterControl : public ReactiveMFC::CEditCtrl {
 public:
  explicit CAvailableModelsFilterControl(ReactiveMFC::CListCtrl& list);

  /// The same as typing it and Enter.
  void Search(const QString& code);

 protected:
  bool event(QEvent*) override;

 private:
  bool onKeyDown(int key);
  void confirm();

  ReactiveMFC::CListCtrl& list_;
};

/// Shows the one selected model file in 3D, when the selection has been the same for half a second.
class CAvailableModelsPreviewControl : public QWidget {
 public:
  CAvailableModelsPreviewControl();
  ~CAvailableModelsPreviewControl() override;

  bool HasFocus() const;
  /// Follows the 3D mouse. True while that is deflected.
  bool OnIdle(bool hasSpaceballFocus);

 private:
  void follow(const CVNBState&);
  void ShowModel();

  QString path_;
  bool isSpaceballEnabled_ = false;
  QTimer patience_;
  std::unique_ptr<CAvailableModelsPreview3DScene> scene_;  // made when it is first needed
  CSubscription subscription_;
};

/// The model files that wait to be printed. A double click brings one onto the active platform.
class CAvailableModelsPane : public ReactiveMFC::CDockablePane {
 public:
  explicit CAvailableModelsPane(CCommands&);

  CAvailableModelsPreviewControl& GetPreview() { return *preview_; }

 private:
  CAvailableModelsPreviewControl* const preview_ = new CAvailableModelsPreviewControl;
};
