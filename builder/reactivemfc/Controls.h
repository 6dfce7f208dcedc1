#pragma once

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <set>

#include "builder/reactivemfc/Binding.h"

class QToolButton;

namespace ReactiveMFC {

// The plain controls. Each is made from its settings and belongs to the window it is laid out in:
//
//     new CEditCtrl({.CueBanner = "Enter a platform name here..."})
//
// `SetValue` is for the program and reports nothing; what the operator does goes to `OnEdit` (see `Bind`).

/// A field of one line: a text, a whole number, or a set of texts separated by commas.
class CEditCtrl : public TStateControl<QLineEdit> {
 public:
  struct Settings {
    QString CueBanner;  // shown while the field is empty
    bool Centered = false;
    bool ReadOnly = false;
    bool Password = false;
  };
  explicit CEditCtrl(const Settings& settings);
  CEditCtrl() : CEditCtrl(Settings()) {}

  static constexpr bool c_isChoice = false;
  bool GetValue(QString& value) const;
  bool GetValue(unsigned& value) const;
  bool GetValue(std::set<QString>& value) const;
  /// Keep the caret where the operator has it, and his own text while it means the same: "soft," on the way to
  /// "soft, Clear".
  void SetValue(const QString& value);
  void SetValue(unsigned value);
  void SetValue(const std::set<QString>& value);

  void SetReadOnly(bool isReadOnly);

 protected:
  QPalette getPlainPalette() const override;

 private:
  enum class EKind { Text, Number, Set };
  template <class T>
  bool isTyped(const T& value) const {
    T own;
    return isModified() && GetValue(own) && own == value;
  }
  void ShowText(const QString& text, int caret = -1);
  void tidy();

  EKind kind_ = EKind::Text;
};

/// A field of several lines.
class CMultiLineEditCtrl : public TStateControl<QPlainTextEdit> {
 public:
  explicit CMultiLineEditCtrl(bool isReadOnly = false);

  static constexpr bool c_isChoice = false;
  bool GetValue(QString& value) const;
  void SetValue(const QString& value);

 private:
  bool isFilling_ = false;
};

/// A line of text, cut with "..." where it does not fit.
class CStaticCtrl : public TStateControl<QLabel> {
 public:
  struct Settings {
    bool IsHeading = false;  // begins a section: on a band of its own
    bool AutoWidth = false;  // as wide as its text, instead of as wide as there is room
    bool Bold = false;
    int FontHeight = 0;  // in pixels; 0: that of the window
    QColor TextColor;
  };
  CStaticCtrl(const QString& text, const Settings& settings);
  explicit CStaticCtrl(const QString& text = {}) : CStaticCtrl(text, Settings()) {}

  void SetValue(const QString& value);
  void Clear() { SetValue({}); }
  QSize minimumSizeHint() const override;
  QSize sizeHint() const override;

 protected:
  void paintEvent(QPaintEvent*) override;
  QPalette getPlainPalette() const override;
  QPalette::ColorRole getBackgroundRole() const override { return QPalette::Window; }

 private:
  const Settings settings_;
};

/// Says in words what is the matter with a value, for windows where the tool tip of its field would come too late:
///
///     form.Add(new CValidationCtrl, &CExportOptions::PlatformPathValidation, nullptr);
class CValidationCtrl : public TStateControl<QLabel> {
 public:
  CValidationCtrl();
  void SetValue(const CStateValidation& value);
  QSize minimumSizeHint() const override;
  QSize sizeHint() const override;

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  QString icon_;
};

/// Chooses one of several texts. A value that is not among them is shown greyed and keeps standing there when the texts
/// are replaced.
class CComboBoxCtrl : public TStateControl<QComboBox> {
 public:
  struct Settings {
    QStringList Items;
    bool Sorted = true;
    bool ReadOnly = false;
  };
  explicit CComboBoxCtrl(const Settings& settings);
  CComboBoxCtrl() : CComboBoxCtrl(Settings()) {}

  static constexpr bool c_isChoice = true;
  /// False, and the text unchanged, when nothing is chosen.
  bool GetValue(QString& value) const;
  void SetValue(const QString& value);
  /// An enumeration or index stands for the text at its place in `Items` or `SetItems`; too large is the last one.
  template <class T>
  requires std::is_enum_v<T> || std::is_same_v<T, int>
  bool GetValue(T& value) const {
    const int index = getItemIndex();
    if (index >= 0) value = static_cast<T>(index);
    return index >= 0;
  }
  template <class T>
  requires std::is_enum_v<T> || std::is_same_v<T, int>
  void SetValue(T value) { setItemIndex(static_cast<int>(value)); }

  /// Replaces the texts and keeps the value.
  void SetItems(const QStringList& items);
  /// The texts follow a state: a function of its root gives them.
  template <class TRoot, class TItems>
  CComboBoxCtrl* BindItems(CStateManager<TRoot>& manager, TItems items) {
    Keep(Items,
         manager.Subscribe([items](const TRoot& root) { return HashValue(QStringList(std::invoke(items, root))); },
                           [this, items](const TRoot& root) { SetItems(std::invoke(items, root)); }));
    return this;
  }
  void ResetContent();
  void SetReadOnly(bool isReadOnly) { setEnabled(!isReadOnly); }

 protected:
  QPalette::ColorRole getBackgroundRole() const override { return QPalette::Button; }
  void wheelEvent(QWheelEvent*) override;

 private:
  int getItemIndex() const;
  void setItemIndex(int index);

  const bool isSorted_;
  QString value_;
  QStringList items_;
};

/// A push button.
class CButtonCtrl : public QPushButton {
 public:
  struct Settings {
    QString Icon;  // name of a picture, see Icons.h
    enum EImagePosition { Above, Right, Left } ImagePosition = Left;
    bool TabStop = true;
  };
  /// The window that the button stands in may be closed or destroyed in the callback.
  CButtonCtrl(const QString& text, std::function<void()> onClick, const Settings& settings);
  explicit CButtonCtrl(const QString& text, std::function<void()> onClick = {})
      : CButtonCtrl(text, std::move(onClick), Settings()) {}

  void OnClick(std::function<void()> onClick) { onClick_ = std::move(onClick); }
  QSize sizeHint() const override;

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  const Settings::EImagePosition imagePosition_;
  std::function<void()> onClick_;
};

class CCheckBoxCtrl : public TStateControl<QCheckBox> {
 public:
  explicit CCheckBoxCtrl(const QString& text, bool isReadOnly = false);

  static constexpr bool c_isChoice = true;
  bool GetValue(bool& value) const;
  void SetValue(bool value) { setChecked(value); }
  void SetReadOnly(bool isReadOnly) { setEnabled(!isReadOnly); }
  QSize sizeHint() const override;

 protected:
  QPalette::ColorRole getBackgroundRole() const override { return QPalette::Window; }
};

/// One of several choices. Bind it to whether it is the present one; it reports only that it has been chosen.
class CRadioButtonCtrl : public TStateControl<QRadioButton> {
 public:
  /// `isFirstInGroup`: the following ones up to the next first one belong to it.
  explicit CRadioButtonCtrl(const QString& text, bool isFirstInGroup = true);

  static constexpr bool c_isChoice = true;
  bool GetValue(bool& value) const;
  void SetValue(bool value);
  QSize sizeHint() const override;

 protected:
  void changeEvent(QEvent*) override;
  QPalette::ColorRole getBackgroundRole() const override { return QPalette::Window; }

 private:
  const bool isFirstInGroup_;
};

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

/// A line or band between controls.
class CSeparatorCtrl : public QWidget {
 public:
  struct Settings {
    QColor LineColor;   // that of frames unless set
    int Thickness = 8;  // 0: as high as a line of text
    enum EPattern { Solid, VerticalStripes, HorizontalStripes, DiagonalStripes } Pattern = Solid;
    bool Horizontal = true;
  };
  explicit CSeparatorCtrl(const Settings& settings);
  QSize sizeHint() const override;

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  const Settings settings_;
};

/// A picture by name (see Icons.h), sharp at any size, or one that the program has made.
class CBitmapCtrl : public QWidget {
 public:
  CBitmapCtrl(const QString& picture, const QSize& size);
  void SetBitmap(const QString& picture);
  void SetBitmap(const QPixmap& picture);
  QSize sizeHint() const override { return size_; }

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  QIcon picture_;
  const QSize size_;
};

/// A text that opens a web page.
class CLinkCtrl : public QLabel {
 public:
  CLinkCtrl(const QString& text, const QString& url, const QString& toolTip = {});
};

/// Opens pages of http and https, and mail addresses. Everything else is refused: links may come from outside.
bool OpenLink(const QString& url);

}  // namespace ReactiveMFC
