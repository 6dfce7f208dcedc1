#pragma once

#include <QLabel>

namespace ReactiveMFC {

/// A text that opens a web page.
class CLinkCtrl : public QLabel {
 public:
  CLinkCtrl(const QString& text, const QString& url, const QString& toolTip = {});
};

/// Opens pages of http and https, and mail addresses. Everything else is refused: links may come from outside.
bool OpenLink(const QString& url);

}  // namespace ReactiveMFC
