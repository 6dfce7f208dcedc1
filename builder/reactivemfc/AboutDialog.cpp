#include "builder/reactivemfc/AboutDialog.h"

#include "builder/reactivemfc/BitmapCtrl.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/LinkCtrl.h"
#include "builder/reactivemfc/RichStaticCtrl.h"

namespace ReactiveMFC {

CAboutDialog::CAboutDialog(const Settings& settings) : CDialog(settings.Dialog) {
  auto* const panel = new QWidget;
  panel->setBackgroundRole(QPalette::Base);
  panel->setAutoFillBackground(true);

  auto* const text = new CRichStaticCtrl;
  text->SetParagraphAlignment(CRichStaticCtrl::Centered);
  text->SetTextSize(CRichStaticCtrl::Colored16).AppendText(settings.ProductName, CRichStaticCtrl::Bold);
  text->AppendLineBreak().SetTextSize(CRichStaticCtrl::Plain).AppendLineBreak();
  text->AppendText("Version ").AppendText(settings.Version, CRichStaticCtrl::Bold).AppendLineBreak().AppendLineBreak();
  text->AppendText(settings.Notice);

  CLayouter& layout = *new CLayouter(this);
  layout.BeginHorizontal();
  layout.BeginVertical().SetFixedWidth(180).SetGroupWindow(panel);
  layout.BeginVertical().SetMargins({16, 16, 16, 16});
  layout.Add(new CBitmapCtrl(settings.Logo, {128, 128}));
  layout.AddSpacer();
  layout.Add(new CLinkCtrl(settings.Url, settings.Url, settings.UrlTooltip)).End().End();
  layout.BeginVertical().SetMargins({16, 16, 16, 16});
  layout.Add(new CBitmapCtrl(settings.SidePicture, {64, 64}));
  layout.Add(text).SetMargins(LayoutTopIndent);
  layout.AddSpacer();
  layout.Add(MakeButtons("OK", {}).front()).SetMargins({0, 8, 0, 0});
}

}  // namespace ReactiveMFC
