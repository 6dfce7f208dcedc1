#pragma once

#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/PropertySheet.h"
#include "builder/reactivemfc/PropletGridCtrl.h"

namespace ReactiveMFC {

/// A page that consists of one property grid over properties of a state; see `CPropletGridCtrl::Bind`.
class CPropletGridPage : public CPropertyPage {
 public:
  struct Settings {
    QString Heading, Caption;
    CPropletGridCtrl::Keys Groups = {};  // none: all
  };

  template <class TRoot, class TProperties>
  CPropletGridPage(CStateManager<TRoot>& manager, TProperties properties, const Settings& settings) {
    CFormLayout form(this);
    form.Section(settings.Heading);
    form.Add(settings.Caption, (new CPropletGridCtrl)->Bind(manager, properties, settings.Groups));
  }
};

}  // namespace ReactiveMFC
