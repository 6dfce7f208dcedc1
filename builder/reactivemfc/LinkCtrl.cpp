#include "builder/reactivemfc/LinkCtrl.h"

#include <QDesktopServices>
#include <QStringList>
#include <QUrl>

namespace ReactiveMFC {

CLinkCtrl::CLinkCtrl(const QString& text, const QString& url, const QString& toolTip)
    : QLabel("<a href=\"" + url.toHtmlEscaped() + "\">" + text.toHtmlEscaped() + "</a>") {
  setTextFormat(Qt::RichText);
  setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  setToolTip(toolTip);
  setAccessibleName(text);
  connect(this, &QLabel::linkActivated, this, &OpenLink);
}

bool OpenLink(const QString& url) {
  const QUrl target(url, QUrl::StrictMode);
  const bool isAllowed = QStringList{"http", "https", "mailto"}.contains(target.scheme());
  return isAllowed && QDesktopServices::openUrl(target);
}

}  // namespace ReactiveMFC
