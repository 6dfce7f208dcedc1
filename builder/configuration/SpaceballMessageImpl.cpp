#include "builder/configuration/SpaceballMessageImpl.h"

#include "builder/reactivemfc/BitmapCtrl.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/RichStaticCtrl.h"
#include "builder/state/ApplicationSettings.h"

using namespace ReactiveMFC;

namespace {

constexpr QSize c_dialogUnits{500, 180}, c_pictureSize{200, 200};
constexpr QMargins c_margins{16, 16, 16, 16};

constexpr const char* c_paragraphs[] = {
    "This product is optimized for the use with a 3D mouse. We recommend using a 3D mouse because it allows you to "
    "work "
    "faster and to give your primary hand a rest, i.e. to work more ergonomically. You can buy a 3Dconnexion "
    "SpaceMouse® "
    "at your preferred local or online electronics shop.",
    "If you do not own a 3D mouse you can still use this product without any limitations by using the computer mouse.",
    "If you already own a 3D mouse please check if the driver is installed and if the device is connected to the "
    "computer.",
};

}  // namespace

vns::CSpaceballMessageImpl::CSpaceballMessageImpl(const QString& picture)
    : CDialog({.Caption = CApplicationSettings().GetProductInformation().name,
               .Size = c_dialogUnits,
               .HasSystemMenu = false}) {
  auto* const text = new CRichStaticCtrl;
  text->SetTextSize(CRichStaticCtrl::Plain).AppendText("3D mouse not found", CRichStaticCtrl::Bold);
  for (const char* const paragraph : c_paragraphs) text->AppendLineBreak().AppendLineBreak().AppendText(paragraph);

  CLayouter& layout = *new CLayouter(this);
  layout.BeginHorizontal().SetStretchHeight(100);
  layout.Add(new CBitmapCtrl(picture, c_pictureSize)).SetFit().SetAlignment(EAlignment::TopLeft).SetMargins(c_margins);
  layout.Add(text).SetStretchHeight(100).SetMargins(c_margins);
  layout.End();
  layout.Add(MakeButtons("OK", {}).front()).SetFit().SetAlignment(EAlignment::MiddleRight).SetMargins(c_margins);
}
