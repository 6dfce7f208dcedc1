#pragma once

#include <QDialog>
#include <vector>

#include "builder/framework/Operator.h"

namespace ReactiveMFC {

/// The program's message box. Code that needs no window of its own asks through `Operator().Ask`.
class KvMessageBoxDialog : public QDialog {
 public:
  /// Added up: buttons, icon, default button, options.
  enum EType : unsigned {
    OkButton = 0,
    OkCancelButtons = 1,
    YesNoCancelButtons = 3,
    YesNoButtons = 4,
    ErrorIcon = 0x10,
    QuestionIcon = 0x20,
    WarningIcon = 0x30,  // also without any
    InformationIcon = 0x40,
    SecondIsDefault = 0x100,
    ThirdIsDefault = 0x200,
    DetectLinks = 0x40000000,  // addresses in the text can be clicked
    IsRTF = 0x80000000,
  };
  enum EResult { Ok = 0, Cancel = 1, Yes = 2, No = 3 };

  /// Returns the button. Escape and the close box are `Cancel`, also where there is no such button.
  static int Show(QWidget* parent, const QString& caption, const QString& text, unsigned type = OkButton);

  struct Settings {
    QString Caption, Text;
    QString Icon;  // see Icons.h
    std::vector<EAnswer> Buttons = {EAnswer::Ok};
    size_t DefaultButton = 0;  // too large: the first has the focus, and none is the default
    bool DetectLinks = false, IsRTF = false;
    bool IsNarrow = false;  // lines wrap at a width that reads well, however wide the screen is
  };
  KvMessageBoxDialog(QWidget* parent, const Settings& settings);
  static Settings ReadType(unsigned type);

  int DoModal();
  void reject() override { done(Cancel); }

 protected:
  void showEvent(QShowEvent*) override;
  void keyPressEvent(QKeyEvent*) override;
};

}  // namespace ReactiveMFC
