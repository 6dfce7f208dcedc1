#pragma once

#include <memory>

#include "builder/reactivemfc/Dialog.h"

class QListWidget;
class QStackedWidget;
class QTabBar;

namespace ReactiveMFC {

/// A page of a sheet. Its constructor fills it; see `CForm`.
class CPropertyPage : public QWidget {
 public:
  CPropertyPage();

  /// Whether the operator may leave the page and confirm the sheet. By default: no enabled control shows an error.
  virtual bool IsValid() const;

 protected:
  void changeEvent(QEvent*) override;
};

/// A dialog with pages. A page is made when it is first shown. The operator cannot leave a page that is not valid.
/// A page that is too large for the screen scrolls, so that the buttons stay in sight.
/// Ctrl+Tab and Ctrl+Page Down turn the pages, Ctrl+Shift+Tab and Ctrl+Page Up turn them back.
class CPropertySheet : public CDialog {
 public:
  enum ELook { Tabs, Icons };
  struct Settings {
    QString Name;  // the title; sheets of one name share the remembered page
    QString OkText = "OK";
    bool ShowOk = true, ShowCancel = true, ShowApply = false, ShowHelp = true;
    ELook Look = Tabs;
    QSize Size;  // see `CDialog`
    EResize ResizeMode = EResize::Both;
    bool RememberPage = false;  // opens on the page that was last active, in this run of the program
  };
  explicit CPropertySheet(const Settings& settings);

  using PageFactory = std::function<CPropertyPage*()>;
  void AddPage(const QString& caption, EHelpTopic helpId, PageFactory create, const QString& icon = {});
  /// `AddPage<CMaterialGeneralPage>("General", EHelpTopic::Material, Manager())`: what follows goes to the constructor
  /// and has to live as long as the sheet.
  template <class TPage, class... T>
  void AddPage(const QString& caption, EHelpTopic helpId, T&... arguments) {
    AddPage(caption, helpId, PageFactory([&arguments...] { return new TPage(arguments...); }));
  }

  int GetActivePage() const { return active_; }  // -1 before the sheet is shown
  /// Does nothing when the present page cannot be left.
  void SetActivePage(int index);

  bool IsValid() const override;
  /// What the Apply button does. By default nothing.
  virtual void Apply() {}

 protected:
  bool canConfirm() override;
  EHelpTopic getHelpId() const override;
  void Prepare() override;

 private:
  struct SPage {
    PageFactory create;
    EHelpTopic helpId;
    CPropertyPage* window = nullptr;
    int place = -1;  // in the stack
  };
  CPropertyPage* getPage() const;
  void turnPage(int step);
  void showPage(int index);
  void focusPage();
  void showActive();
  void putBeforeButtons(const QWidget& page);

  const Settings settings_;
  std::vector<SPage> pages_;
  int active_ = -1;
  QTabBar* tabs_ = nullptr;  // one of these two
  QListWidget* icons_ = nullptr;
  QStackedWidget* const stack_;
  std::vector<QWidget*> buttons_;
};

/// A sheet that edits a copy of a state. Nothing of it reaches the original before the caller takes the copy:
///
///     CMaterialSheet(material, {}).ApplyTo(preferences, [&](CPreferences& p, const CMaterial& edited) {
///       p.GetOrAddMaterial(name) = edited;
///     });
template <class TState>
class CStateSheet : public CPropertySheet {
 public:
  CStateSheet(const QString& managerName, const TState& state, const Settings& settings)
      : CPropertySheet(settings), manager_(EditCopy(managerName, state)) {}

  const TState& GetEditedState() const { return manager_.GetRootState(); }
  CStateManager<TState>& Manager() { return manager_; }

  /// Runs the sheet. When it is confirmed, the function changes the outer state at once by the edited copy.
  template <class TOuter, class TApply>
  void ApplyTo(CStateManager<TOuter>& outer, TApply apply) {
    if (DoModal()) outer.Modify([&](TOuter& root) { apply(root, GetEditedState()); });
  }

 private:
  CStateManager<TState>& manager_;
};

}  // namespace ReactiveMFC
