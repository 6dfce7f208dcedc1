#include "builder/reactivemfc/RichStaticCtrl.h"

#include <QTextBlockFormat>

#include "builder/reactivemfc/LinkCtrl.h"
#include "builder/reactivemfc/VisualManager.h"

namespace ReactiveMFC {

CRichStaticCtrl::CRichStaticCtrl(const Settings& settings) : settings_(settings) {
  setFrameShape(NoFrame);
  setOpenLinks(false);
  connect(this, &QTextBrowser::anchorClicked, this, [](const QUrl& url) { OpenLink(url.toString()); });
  viewport()->setAutoFillBackground(false);
  document()->setDocumentMargin(settings.Padding);
  setSizePolicy(QSizePolicy::Preferred, settings.AutoHeight ? QSizePolicy::Fixed : QSizePolicy::Preferred);
  setTabChangesFocus(true);
  Clear();
}

void CRichStaticCtrl::Clear() {
  clear();
  size_ = Plain;
  SetParagraphAlignment(Left);
}

CRichStaticCtrl& CRichStaticCtrl::SetParagraphAlignment(EAlignment alignment) {
  QTextBlockFormat paragraph;
  paragraph.setAlignment(alignment == Centered ? Qt::AlignHCenter : Qt::AlignLeft);
  QList<QTextOption::Tab> tabs;
  for (const int inches : {1, 2, 3, 4}) tabs << QTextOption::Tab(inches * 1.39 * logicalDpiX(), QTextOption::LeftTab);
  paragraph.setTabPositions(tabs);
  QTextCursor end(document());
  end.movePosition(QTextCursor::End);
  end.mergeBlockFormat(paragraph);
  return *this;
}

CRichStaticCtrl& CRichStaticCtrl::SetTextSize(ETextSize size) {
  size_ = size;
  return *this;
}

CRichStaticCtrl& CRichStaticCtrl::AppendText(const QString& text, EEmphasis emphasis) {
  const QColor colors[] = {{}, {}, {216, 0, 0}, {216, 216, 0}, {0, 216, 0}, {0, 176, 216}};
  const QColor& color = colors[emphasis];
  append(text, emphasis != None, IsDark(palette()) ? color.lighter(150) : color, {});
  return *this;
}

CRichStaticCtrl& CRichStaticCtrl::AppendColoredText(const QString& text, const QColor& first, const QColor& second) {
  append(text, false, first, second);
  return *this;
}

CRichStaticCtrl& CRichStaticCtrl::AppendLineBreak() {
  append("\n", false, {}, {});
  return *this;
}

void CRichStaticCtrl::append(const QString& text, bool isBold, const QColor& first, const QColor& second) {
  const auto choose = [](const QColor& given, const QColor& otherwise) { return given.isValid() ? given : otherwise; };
  const bool isHeading = size_ <= Heading10;
  const int points[] = {24, 16, 10, 24, 16, 10, 9};
  // The first colour is that of the band for headings, and that of the letters for all else.
  const QColor letters = isHeading ? choose(second, settings_.HeadingTextColor)
                                   : choose(first, size_ == Plain ? settings_.SmallTextColor : settings_.TextColor);
  const QColor band = isHeading ? choose(first, settings_.HeadingBackColor) : second;

  QTextCharFormat format;
  format.setFontPointSize(points[size_] * font().pointSizeF() / 9);  // 9 points are the size of all other text
  format.setFontWeight(isBold ? QFont::Bold : QFont::Normal);
  if (letters.isValid()) format.setForeground(letters);
  if (band.isValid()) format.setBackground(band);
  QTextCursor end(document());
  end.movePosition(QTextCursor::End);
  end.insertText(text, format);
  updateGeometry();
}

QSize CRichStaticCtrl::sizeHint() const {
  return {200, settings_.AutoHeight ? static_cast<int>(document()->size().height()) + 1 : 100};
}

QSize CRichStaticCtrl::minimumSizeHint() const { return {60, settings_.AutoHeight ? sizeHint().height() : 40}; }

void CRichStaticCtrl::resizeEvent(QResizeEvent* event) {
  QTextBrowser::resizeEvent(event);
  if (settings_.AutoHeight && height() != sizeHint().height()) updateGeometry();  // wrapped anew
}

}  // namespace ReactiveMFC
