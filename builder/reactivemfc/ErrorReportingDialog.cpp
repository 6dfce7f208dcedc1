#include "builder/reactivemfc/ErrorReportingDialog.h"

#include <vector>

#include "builder/reactivemfc/ButtonCtrl.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/RichStaticCtrl.h"

namespace ReactiveMFC {

namespace {

constexpr int c_margin = 16;
constexpr QSize c_sizeWhenQuitting(220, 210), c_sizeWhenGoingOn(220, 270);

CRichStaticCtrl* MakeText(const SErrorReportingOptions& options) {
  const bool isEarlierRun = options.Mode == SErrorReportingOptions::EMode::EarlierRun;
  auto* const text = new CRichStaticCtrl({.Padding = c_margin});
  text->SetParagraphAlignment(CRichStaticCtrl::Centered);
  if (isEarlierRun) {
    text->AppendText("\nIt was detected that the application\ndid not close correctly last time...",
                     CRichStaticCtrl::Blue);
  } else {
    text->AppendText("\nAn unexpected error occurred...", CRichStaticCtrl::Red);
  }
  text->AppendText(
      "\n\nPlease help us correct this issue by sending an error report and, if available, additional data to the "
      "Quelb "
      "support team. For more information, refer to the user manual.\n\nWe are sorry for any inconveniences.");
  if (isEarlierRun) {
    text->AppendText("\n\n\n\nThe application will start normally afterwards.", CRichStaticCtrl::Bold);
  } else if (!options.QuitApplication) {
    text->AppendText("\n\n\nWe strongly recommend that you save your work and restart the application.",
                     CRichStaticCtrl::Bold);
  }
  return text;
}

}  // namespace

CErrorReportingDialog::CErrorReportingDialog(const SErrorReportingOptions& options)
    : CDialog({.Caption = options.ProductName + ' ' + options.Version,
               .HelpId = options.HelpContextId.value_or(EHelpTopic::Index),
               .Size = options.QuitApplication ? c_sizeWhenQuitting : c_sizeWhenGoingOn,
               .HasSystemMenu = false}) {
  setWindowFlag(Qt::WindowStaysOnTopHint);
  // It appears unasked, and must not take the Enter of a barcode scanner for a yes.
  setAttribute(Qt::WA_ShowWithoutActivating);
  setBackgroundRole(QPalette::Base);
  setAutoFillBackground(true);

  std::vector<QWidget*> buttons =
      MakeButtons("Send an error report", options.QuitApplication ? "Quit application" : "Ignore");
  buttons.push_back(new CButtonCtrl("Open user manual...", [this] { ShowHelp(); }));
  buttons.back()->setEnabled(options.HelpContextId && options.HelpFilePath && !options.HelpFilePath().isEmpty());

  CLayouter& layout = *new CLayouter(this);
  layout.BeginVertical().SetMargins({c_margin, c_margin, c_margin, c_margin});
  layout.Add(MakeText(options));
  layout.AddSpacer();
  for (QWidget* const button : buttons) layout.Add(button).SetStretchWidth(1).SetMargins(LayoutVerticalGap);
  buttons.front()->setFocus();
}

}  // namespace ReactiveMFC
