#include "builder/reactivemfc/PropletGridCtrl.h"

#include <algorithm>

#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/PropletGridView.h"

namespace ReactiveMFC {

CPropletDescriptionCtrl::CPropletDescriptionCtrl() {
  constexpr int c_lines = 2;
  setTextFormat(Qt::PlainText);
  setWordWrap(true);
  setAlignment(Qt::AlignLeft | Qt::AlignTop);
  setMargin(c_textPadding);
  setFixedHeight(c_lines * fontMetrics().lineSpacing() + 2 * c_textPadding);
  setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void CPropletDescriptionCtrl::SetValue(const CStateValidation& text) {
  setText(text.Message);
  SetValidation(text);
}

CPropletGridCtrl::CPropletGridCtrl(const Settings& settings)
    : appearanceManager_(settings.AppearanceManager), view_(new CPropletGridView) {
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  CLayouter& layout = *new CLayouter(this);
  layout.Add(view_);
  const QPointer description = settings.Description ? settings.Description : new CPropletDescriptionCtrl;
  if (!settings.Description) layout.Add(description);
  setFocusProxy(view_);

  view_->OnPropertyChanged = [this](const CPropletGridProperty& property) { onPropertyChanged(property); };
  view_->OnDescribe = [description](const CStateValidation& text) {
    if (description) description->SetValue(text);
  };
  SetReadOnly(settings.ReadOnly);
}

CPropletGridCtrl::~CPropletGridCtrl() {
  delete view_;  // its rows go before the elements that they show
}

void CPropletGridCtrl::SetValues(const KvPropletSchema& schema, const Keys& keys, const PropletDataList& objects) {
  if (root_ != schema.GetRoot()) {
    Clear();
    KvPropletSchemaElements elements;
    for (const auto& element : *schema.GetRoot()) {
      if (keys.empty() || std::ranges::count(keys, element->GetFullKey()) > 0) elements.push_back(element);
    }
    root_ = schema.GetRoot();
    try {
      view_->SetElements(elements);
    } catch (...) {
      Clear();  // half a grid would pass for a whole one at the next refresh
      throw;
    }
  }
  view_->UpdateProperties([&](CPropletGridProperty& property) {
    property.ShowValues(objects);
    updateAppearance(property);
  });
  pendingEdits_.RemoveAll();
  if (CPropletGridEditor* const editor = view_->hasFocus() ? view_->EditItem() : nullptr) editor->SetPassive(true);
}

void CPropletGridCtrl::Clear() {
  view_->SetElements({});
  root_.reset();
  pendingEdits_.RemoveAll();
}

void CPropletGridCtrl::SetReadOnly(bool isReadOnly) {
  isReadOnly_ = isReadOnly;
  view_->UpdateProperties([this](CPropletGridProperty& property) { updateAppearance(property); });
  setEnabled(!isReadOnly);
}

void CPropletGridCtrl::updateAppearance(CPropletGridProperty& property) const {
  if (appearanceManager_) appearanceManager_->UpdateProperty(property);
  if (isReadOnly_) property.IsEnabled = false;
}

void CPropletGridCtrl::onPropertyChanged(const CPropletGridProperty& property) {
  for (const auto& [key, value] : property.GetData()) pendingEdits_.SetValue(key, value);
  setEdited();
  ReportEdit();  // before the command that the same click may give
}

bool CPropletGridCtrl::GetValue(KvPropletData& edits) {
  edits = std::exchange(pendingEdits_, {});
  return !edits.IsEmpty();
}

void CPropletGridCtrl::FinishEdit() { view_->EndEditItem(true); }

void CPropletGridCtrl::SetTargets(const CStateHash& identity, std::function<void(const KvPropletData&)> receive) {
  if (std::exchange(targets_, identity) != identity) view_->EndEditItem(false);
  OnEdit([this, receive = std::move(receive)] {
    if (KvPropletData edits; GetValue(edits)) receive(edits);
  });
}

void CPropletGridCtrl::resizeEvent(QResizeEvent* event) {
  TStateControl::resizeEvent(event);
  FinishEdit();
}

}  // namespace ReactiveMFC
