#include "builder/shell/UpdateDialogImpl.h"

#include <QUrl>
#include <algorithm>
#include <chrono>
#include <optional>

#include "builder/framework/Operator.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/LinkCtrl.h"
#include "builder/reactivemfc/MessageBoxDialog.h"
#include "builder/reactivemfc/ProductVersion.h"
#include "builder/reactivemfc/RichStaticCtrl.h"
#include "builder/reactivemfc/StaticCtrl.h"
#include "foundation/base/Http.h"
#include "foundation/base/OptionStore.h"
#include "foundation/base/Text.h"

using namespace ReactiveMFC;
using Settings::SProductInformation;

namespace vns {

namespace {

constexpr std::chrono::seconds c_timeout(10);
constexpr char c_jsonType[] = "application/json; charset=utf-8";
constexpr char c_laterCaption[] = "Newest available version:";  // the longest
constexpr int c_gap = 10, c_leastCaptionWidth = 180;
constexpr QMargins c_gapBelow(0, 0, 0, c_gap);

/// Nothing when the service does not answer, or answers something else.
std::optional<Dto::SUpdateDataProduct> FetchVersions(const SProductInformation& product, const QString& service) {
  if (service.isEmpty()) return {};
  const QString url = service + Text("api.php?/v1/versions/check/%s/%u.%u", product.shortName.left(3),
                                     product.version.majorVersion(), product.version.minorVersion());
  try {
    const auto reply = Network::Http::Get(url, {{"Accept", c_jsonType}, {"Content-Type", c_jsonType}}, c_timeout);
    return Dto::SUpdateDataProduct::Read(reply.body);
  } catch (const std::exception&) {
    return {};
  }
}

/// The addresses come from outside: any other kind could open a file or start a program.
bool IsWebAddress(const std::optional<QString>& address) {
  const QUrl url(address.value_or(QString()), QUrl::StrictMode);
  return url.isValid() && (url.scheme() == "https" || url.scheme() == "http");
}

int GetCaptionWidth() {
  return std::max(c_leastCaptionWidth,
                  CStaticCtrl(c_laterCaption, {.AutoWidth = true, .Bold = true}).sizeHint().width());
}

void AddVersion(CLayouter& layout, const QString& caption, const QString& productName, const QVersionNumber& version) {
  layout.BeginHorizontal().SetAlignment(EAlignment::MiddleLeft);
  layout.Add(new CStaticCtrl(caption, {.Bold = true})).SetFixedWidth(GetCaptionWidth());
  layout.Add(new CStaticCtrl(productName + ' ' + version.toString(), {.AutoWidth = true}))
      .SetMargins(LayoutFieldMargins);
  layout.AddSpacer().End();
}

void AddLinks(CLayouter& layout, const Dto::SUpdateDataVersion& entry) {
  layout.BeginHorizontal().SetAlignment(EAlignment::MiddleLeft).SetMargins({GetCaptionWidth(), 0, 0, c_gap});
  const auto add = [&](const char* text, const std::optional<QString>& url) {
    if (IsWebAddress(url)) layout.Add(new CLinkCtrl(text, *url, url->toHtmlEscaped())).SetMargins({0, 0, c_gap, 0});
  };
  if (IsWebAddress(entry.bundle)) {
    add("Download bundle setup", entry.bundle);
  } else {
    add("Download product setup", entry.download);
  }
  add("Download changelog", entry.changelog);
  layout.AddSpacer().End();
}

}  // namespace

void CUpdateDialogImpl::CheckForUpdates(QWidget* parent) {
  RunUpdateCheck(parent, GetProduct(), OptionStore::GetServiceAddress());
}

void CUpdateDialogImpl::RunUpdateCheck(QWidget* parent, const SProductInformation& product, const QString& service) {
  std::optional<Dto::SUpdateDataProduct> reply;
  Operator().RunBusy("Check for updates", [&](CProgress&) { reply = FetchVersions(product, service); });
  if (!reply) {
    KvMessageBoxDialog::Show(parent, "No connection to server",
                             "The newest available product version could not be evaluated because the server was not "
                             "responding.\r\n\r\nPlease check your network connection or try again later.",
                             KvMessageBoxDialog::ErrorIcon);
  } else if (reply->versions.empty()) {
    KvMessageBoxDialog::Show(parent, "No updates available",
                             Text("%s is the latest version. There are no updates available.", GetProductTitle()),
                             KvMessageBoxDialog::InformationIcon);
  } else {
    CUpdateDialogImpl(product, *reply).DoModal(parent);
  }
}

CUpdateDialogImpl::CUpdateDialogImpl(const SProductInformation& product, const Dto::SUpdateDataProduct& reply)
    : CDialog({.Caption = Text("Available Updates for %s", product.name), .Size = {300, 0}, .HasSystemMenu = false}) {
  CLayouter& layout = *new CLayouter(this);
  layout.SetMargins({c_gap, c_gap, c_gap, c_gap});
  AddVersion(layout, "Installed version:", product.name, product.version);
  layout.SetMargins(c_gapBelow);

  const Dto::SUpdateDataVersion* const update = reply.FindUpdate(product.version);
  const Dto::SUpdateDataVersion* const later = reply.FindLaterLine(product.version);
  for (const auto& [caption, entry] : {std::pair{"Available update:", update}, {c_laterCaption, later}}) {
    if (!entry) continue;
    AddVersion(layout, caption, product.name, entry->newest);
    AddLinks(layout, *entry);
  }

  auto* const text = new CRichStaticCtrl;
  if (!update && !later) text->AppendText("This is the latest version. There are no updates available.\n\n");
  text->AppendText("Important: ", CRichStaticCtrl::Bold);
  text->AppendText(
      "It is strongly recommended to use the same product version\nthroughout your company. Otherwise files created on "
      "one computer\ncannot be read on others.");
  layout.Add(text).SetMargins(c_gapBelow);
  QWidget* const ok = MakeButtons("OK", {}).front();
  layout.Add(ok).SetAlignment(EAlignment::BottomCenter);
  ok->setFocus();
}

}  // namespace vns
