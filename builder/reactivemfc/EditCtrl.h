#pragma once

#include <QLineEdit>
#include <set>

#include "builder/reactivemfc/StateControl.h"

namespace ReactiveMFC {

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

}  // namespace ReactiveMFC
