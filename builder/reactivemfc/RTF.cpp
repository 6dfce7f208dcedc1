#include "builder/reactivemfc/RTF.h"

#include <QHash>
#include <QRegularExpression>
#include <QSet>
#include <QStringList>
#include <vector>

#include "foundation/base/Text.h"

namespace ReactiveMFC {

namespace {

struct SStyle {
  bool isBold = false, isItalic = false, isUnderlined = false, isSkipped = false;
  int halfPoints = 0, color = 0;
};

class CRTFReader {
 public:
  explicit CRTFReader(const QString& rtf) : rtf_(rtf) {}

  QString ReadAll() {
    while (place_ < rtf_.size()) {
      const QChar character = rtf_[place_++];
      if (character == '{') {
        groups_.push_back(style_);
      } else if (character == '}') {
        if (!groups_.empty()) {
          style_ = groups_.back();
          groups_.pop_back();
        }
      } else if (character == '\\') {
        readControl();
      } else if (character != '\r' && character != '\n') {
        append(character);
      }
    }
    return html_;
  }

 private:
  void readControl() {
    if (place_ >= rtf_.size()) return;
    const QChar symbol = rtf_[place_];
    if (!symbol.isLetter() || symbol.unicode() > 127) {
      ++place_;
      if (symbol == '\'') {
        append(QChar(rtf_.mid(place_, 2).toUShort(nullptr, 16)));
        place_ += 2;
      } else if (symbol == '*') {
        style_.isSkipped = true;
      } else if (symbol == '~') {
        append(QChar::Nbsp);
      } else {
        append(symbol);
      }
      return;
    }
    static const QRegularExpression control("([a-zA-Z]+)(-?\\d+)? ?");
    const auto match =
        control.match(rtf_, place_, QRegularExpression::NormalMatch, QRegularExpression::AnchorAtOffsetMatchOption);
    place_ = match.capturedEnd();
    const bool hasNumber = match.hasCaptured(2);
    obey(match.captured(1), hasNumber, match.captured(2).toInt());
  }

  void obey(const QString& word, bool hasNumber, int number) {
    static const QSet<QString> hidden = {"fonttbl", "stylesheet", "info", "pict", "header", "footer"};
    const bool isOn = !hasNumber || number != 0;
    if (hidden.contains(word)) {
      style_.isSkipped = true;
    } else if (word == "colortbl") {
      style_.isSkipped = true;
      readColors();
    } else if (word == "par" || word == "line") {
      if (!style_.isSkipped) html_ += "<br>";
    } else if (word == "tab") {
      append('\t');
    } else if (word == "u") {
      append(QChar(static_cast<char16_t>(number)));
      skipSubstitute();
    } else if (word == "b") {
      style_.isBold = isOn;
    } else if (word == "i") {
      style_.isItalic = isOn;
    } else if (word == "ul" || word == "ulnone") {
      style_.isUnderlined = word == "ul" && isOn;
    } else if (word == "fs") {
      style_.halfPoints = number;
    } else if (word == "cf") {
      style_.color = number;
    } else if (word == "plain") {
      style_ = {.isSkipped = style_.isSkipped};
    }
  }

  /// The character that follows one of Unicode, for readers that know none.
  void skipSubstitute() {
    const QStringView rest = QStringView(rtf_).mid(place_);
    if (rest.startsWith(u"\\'")) {
      place_ += 4;
    } else if (!rest.isEmpty() && !QStringView(u"\\{}").contains(rest.front())) {
      ++place_;
    }
  }

  void readColors() {
    const qsizetype end = rtf_.indexOf('}', place_);
    static const QRegularExpression part("\\\\(red|green|blue)(\\d+)");
    for (const QString& entry : rtf_.mid(place_, end - place_).split(';')) {
      QHash<QString, int> parts;
      for (auto found = part.globalMatch(entry); found.hasNext();) {
        const auto match = found.next();
        parts[match.captured(1)] = match.captured(2).toInt();
      }
      colors_ << (parts.isEmpty() ? QString() : Text("rgb(%d,%d,%d)", parts["red"], parts["green"], parts["blue"]));
    }
    place_ = end < 0 ? rtf_.size() : end;
  }

  void append(QChar character) {
    if (style_.isSkipped) return;
    QString css;
    if (style_.isBold) css += "font-weight:bold;";
    if (style_.isItalic) css += "font-style:italic;";
    if (style_.isUnderlined) css += "text-decoration:underline;";
    if (style_.halfPoints > 0) css += Text("font-size:%gpt;", style_.halfPoints / 2.0);
    if (const QString color = colors_.value(style_.color); !color.isEmpty()) css += "color:" + color + ";";
    const QString text = character == '\t' ? QString("&emsp;") : QString(character).toHtmlEscaped();
    html_ += css.isEmpty() ? text : "<span style=\"" + css + "\">" + text + "</span>";
  }

  const QString rtf_;
  qsizetype place_ = 0;
  SStyle style_;
  std::vector<SStyle> groups_;
  QStringList colors_;
  QString html_;
};

}  // namespace

QString ConvertRTFToHtml(const QString& rtf) { return CRTFReader(rtf).ReadAll(); }

QString ConvertTextToHtml(const QString& text) {
  static const QRegularExpression address("(https?://|mailto:)[^\\s<>\"]*[^\\s<>\".,;:!?)]");
  QString html;
  qsizetype place = 0;
  for (auto found = address.globalMatch(text); found.hasNext();) {
    const auto match = found.next();
    const QString link = match.captured().toHtmlEscaped();
    html +=
        text.mid(place, match.capturedStart() - place).toHtmlEscaped() + "<a href=\"" + link + "\">" + link + "</a>";
    place = match.capturedEnd();
  }
  html += text.mid(place).toHtmlEscaped();
  return html.replace('\n', "<br>");
}

}  // namespace ReactiveMFC
