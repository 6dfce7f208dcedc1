#pragma once

#include <QTextBrowser>

namespace ReactiveMFC {

/// A text that the program composes piece by piece: headings, plain text, emphasis in colours. As high as its text.
class CRichStaticCtrl : public QTextBrowser {
 public:
  struct Settings {
    int Padding = 4;
    bool AutoHeight = true;
    QColor HeadingTextColor = Qt::white;
    QColor HeadingBackColor{0, 176, 216};
    QColor TextColor{0, 176, 216};
    QColor SmallTextColor;  // that of the window unless set
  };
  enum EAlignment { Left, Centered };
  /// Headings on a coloured band, coloured text, and plain text.
  enum ETextSize { Heading24, Heading16, Heading10, Colored24, Colored16, Colored10, Plain };
  enum EEmphasis { None, Bold, Red, Yellow, Green, Blue };  // the coloured ones are bold too

  explicit CRichStaticCtrl(const Settings& settings);
  CRichStaticCtrl() : CRichStaticCtrl(Settings()) {}

  void Clear();
  // These hold for what is appended next.
  CRichStaticCtrl& SetParagraphAlignment(EAlignment alignment);
  CRichStaticCtrl& SetTextSize(ETextSize size);

  CRichStaticCtrl& AppendText(const QString& text, EEmphasis emphasis = None);
  CRichStaticCtrl& AppendColoredText(const QString& text, const QColor& first, const QColor& second = {});
  CRichStaticCtrl& AppendLineBreak();

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 protected:
  void resizeEvent(QResizeEvent*) override;

 private:
  void append(const QString& text, bool isBold, const QColor& first, const QColor& second);

  const Settings settings_;
  ETextSize size_ = Plain;
};

}  // namespace ReactiveMFC
