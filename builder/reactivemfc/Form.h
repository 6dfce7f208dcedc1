#pragma once

#include "builder/reactivemfc/Binding.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/ValidationCtrl.h"

namespace ReactiveMFC {

/// Lays out captioned controls from top to bottom, all windows alike. A local variable of the constructor of a page,
/// dialog or pane. `CForm` binds the controls at the same time.
class CFormLayout {
 public:
  enum ECaptions { Above, Beside };

  explicit CFormLayout(QWidget* host, ECaptions captions = Above);

  /// Ends the section before. Sections that hold a list or grid share the height.
  void Section(const QString& heading = {});
  /// The next ones stand side by side. They share the width; see `CLayouter::SetStretchWidth`.
  void BeginRow();
  void EndRow();
  /// The next ones depend on the one above and stand further in.
  void BeginIndent();
  void EndIndent();

  /// Adds a control; screen readers learn the caption too, or the heading for a list without one. The result changes
  /// the whole field: `.SetStretchWidth(70)`.
  CLayouter& Add(QWidget* control);
  CLayouter& Add(const QString& caption, QWidget* control);
  /// With something beside the caption, which stands above the control.
  CLayouter& AddWithRemark(const QString& caption, QWidget* remark, QWidget* control);
  /// Buttons at the right, behind the last section.
  void AddButtons(const std::vector<QWidget*>& buttons);

  /// For what stands below the sections, over the whole width: the tool bar of a pane, and its list.
  CLayouter& Layouter();

 private:
  CLayouter& beginField();

  CLayouter& layouter_;
  const ECaptions captions_;
  QString heading_;
  std::vector<QWidget*> captionsBeside_;  // all as wide as the widest
  bool isInSection_ = false, isInRow_ = false, isFirstInRow_ = false, hasFields_ = false;
};

/// Writes down a window: what it shows, what an edit does, and where it stands.
///
///     CMaterialGeneralPage::CMaterialGeneralPage(CStateManager<CMaterial>& material) {
///       CForm form(this, material);
///       form.Section("General Properties");
///       form.BeginRow();
///       form.Add("Name:", new CEditCtrl, &CMaterial::Name, &CMaterial::SetName, &CMaterial::NameValidation)
///           .SetStretchWidth(70);
///       form.Add("Placeholder Value:", new CEditCtrl, &CMaterial::ID, &CMaterial::SetID, &CMaterial::IDValidation)
///           .SetStretchWidth(30);
///       form.EndRow();
///       form.Add("Color:", new CEditCtrl, &CMaterial::Color);
///     }
///
/// What stands behind the control goes to `Bind`.
template <class TRoot>
class CForm : public CFormLayout {
 public:
  CForm(QWidget* host, CStateManager<TRoot>& manager, ECaptions captions = Above)
      : CFormLayout(host, captions), manager_(manager) {}

  template <class TControl, class... TBinding>
  CLayouter& Add(const QString& caption, TControl* control, TBinding... binding) {
    if constexpr (sizeof...(TBinding) > 0) Bind(*control, manager_, std::move(binding)...);
    return caption.isEmpty() ? CFormLayout::Add(control) : CFormLayout::Add(caption, control);
  }
  template <class TControl, class... TBinding>
    requires std::is_base_of_v<QWidget, TControl>
  CLayouter& Add(TControl* control, TBinding... binding) {
    return Add(QString(), control, std::move(binding)...);
  }
  /// What is the matter with the value can be read beside the caption.
  template <class TControl, class TValue, class TEdit, class TValidation>
  CLayouter& AddValidated(const QString& caption, TControl* control, TValue value, TEdit edit, TValidation validation) {
    auto* const reason = new CValidationCtrl;
    Bind(*control, manager_, value, edit, validation);
    Bind(*reason, manager_, validation, nullptr);
    return AddWithRemark(caption, reason, control);
  }

 private:
  CStateManager<TRoot>& manager_;
};

}  // namespace ReactiveMFC
