#pragma once

#include <QUuid>
#include <set>
#include <vector>

#include "builder/framework/StateManager.h"
#include "builder/reactivemfc/DockablePane.h"
#include "builder/schemas/ModelPropertiesSchema.h"

class CCommands;
class CModel;
class CPlatform;
class CVNBState;
namespace ReactiveMFC {
class CComboBoxCtrl;
class CPropletGridCtrl;
class CStaticCtrl;
}  // namespace ReactiveMFC

/// The preset and the properties of the selected models, all at once. Read-only during the preview.
class CModelPropertiesPane : public ReactiveMFC::CDockablePane {
 public:
  explicit CModelPropertiesPane(CCommands&);

 private:
  void showSelection(const CVNBState&);
  void showPresets(const CPlatform&, const std::vector<const CModel*>& models);
  void onPresetChosen();

  const CModelPropertiesSchema schema_;
  ReactiveMFC::CStaticCtrl* const count_;
  ReactiveMFC::CComboBoxCtrl* const preset_;
  ReactiveMFC::CPropletGridCtrl* const grid_;
  QStringList presetNames_;  // of the entries of `preset_`
  QUuid platform_;           // what is shown
  std::set<QUuid> models_;
  CSubscription subscription_;
};
