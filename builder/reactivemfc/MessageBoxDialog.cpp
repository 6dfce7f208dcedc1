#include "builder/reactivemfc/MessageBoxDialog.h"

#include <QAccessible>
#include <QKeyEvent>
#include <QLabel>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <algorithm>

#include "builder/reactivemfc/BitmapCtrl.h"
#include "builder/reactivemfc/ButtonCtrl.h"
#include "builder/reactivemfc/Icons.h"
#include "builder/reactivemfc/IdleLoop.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/LinkCtrl.h"
#include "builder/reactivemfc/RTF.h"

namespace ReactiveMFC {

namespace {

constexpr int c_lettersOfNarrowLine = 80;

QString GetCaption(EAnswer answer) {
  static const QString captions[] = {"&OK", "&Cancel", "&Yes", "&No"};
  return captions[static_cast<int>(answer)];
}

/// The narrowest width that needs no more height than the widest and cuts no word.
int FindWidth(const QLabel& text, int widest) {
  const int height = text.heightForWidth(widest);
  int low = text.minimumSizeHint().width(), high = widest;
  while (low < high) {
    const int middle = (low + high) / 2;
    if (text.heightForWidth(middle) <= height) {
      high = middle;
    } else {
      low = middle + 1;
    }
  }
  return low;
}

}  // namespace

KvMessageBoxDialog::KvMessageBoxDialog(QWidget* parent, const Settings& settings)
    : QDialog(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint |
                          Qt::WindowCloseButtonHint | Qt::WindowStaysOnTopHint) {
  setWindowTitle(settings.Caption);
  setAccessibleDescription(settings.Text);

  auto* const text = new QLabel;
  text->setTextFormat(settings.IsRTF || settings.DetectLinks ? Qt::RichText : Qt::PlainText);
  text->setText(settings.IsRTF         ? ConvertRTFToHtml(settings.Text)
                : settings.DetectLinks ? ConvertTextToHtml(settings.Text)
                                       : settings.Text);
  text->setWordWrap(true);
  text->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
  text->setFocusPolicy(text->text().contains("<a href") ? Qt::StrongFocus : Qt::ClickFocus);
  connect(text, &QLabel::linkActivated, this, &OpenLink);

  const QSize screen = this->screen()->availableSize();
  const QSize largest(screen.width() * 4 / 5, screen.height() * 3 / 5);
  int widest = largest.width();
  if (settings.IsNarrow) widest = std::min(widest, c_lettersOfNarrowLine * fontMetrics().horizontalAdvance('n'));
  const int width = FindWidth(*text, widest);
  const QSize size(width, text->heightForWidth(width));
  text->setFixedSize(size);
  auto* const area = new QScrollArea;  // a text may be higher than the screen, and the name of a file wider
  area->setFrameShape(QFrame::NoFrame);
  area->setWidget(text);
  area->viewport()->setAutoFillBackground(false);
  text->setAutoFillBackground(false);
  const QSize shown = size.boundedTo(largest);
  const int bar = area->verticalScrollBar()->sizeHint().width();
  const QSize bars(shown.height() < size.height() ? bar : 0, shown.width() < size.width() ? bar : 0);
  area->setFocusPolicy(shown == size ? Qt::NoFocus : Qt::StrongFocus);

  const QSize letter = fontMetrics().size(0, "W");
  CLayouter& layout = *new CLayouter(this);
  layout.SetMargins({letter.width(), letter.height(), letter.width(), letter.height()});
  layout.BeginHorizontal().SetAlignment(EAlignment::MiddleLeft);
  layout.Add(new CBitmapCtrl(settings.Icon, {32, 32})).SetAlignment(EAlignment::TopCenter);
  layout.Add(area).SetFixedSize(shown + bars).SetMargins({2 * letter.width(), 0, 0, 0});
  layout.End();

  std::vector<CButtonCtrl*> buttons;
  int buttonWidth = 0;
  layout.BeginHorizontal().SetMargins({0, letter.height(), 0, 0}).SetAlignment(EAlignment::Center);
  for (const EAnswer answer : settings.Buttons) {
    auto* const button = new CButtonCtrl(GetCaption(answer), [this, answer] { done(static_cast<int>(answer)); });
    layout.Add(button);
    if (!buttons.empty()) layout.SetMargins({letter.width() * 4 / 5, 0, 0, 0});
    buttons.push_back(button);
    buttonWidth = std::max(buttonWidth, button->sizeHint().width());
  }
  layout.End();
  for (CButtonCtrl* const button : buttons) button->setFixedWidth(buttonWidth);
  buttons.front()->setFocus();
  if (settings.DefaultButton < buttons.size()) {
    buttons[settings.DefaultButton]->setFocus();
    buttons[settings.DefaultButton]->setDefault(true);
  }
  layout.setSizeConstraint(QLayout::SetFixedSize);
}

int KvMessageBoxDialog::DoModal() {
  EnsureIdleLoop();
  return exec();
}

void KvMessageBoxDialog::showEvent(QShowEvent* event) {
  QDialog::showEvent(event);
  QAccessibleEvent alert(this, QAccessible::Alert);  // read out at once
  QAccessible::updateAccessibility(&alert);
}

/// The marked letters choose a button without Alt, too: there is nothing to type into.
void KvMessageBoxDialog::keyPressEvent(QKeyEvent* event) {
  const QKeySequence letter(Qt::ALT | Qt::Key(event->key()));
  for (QPushButton* const button : findChildren<QPushButton*>()) {
    if (event->modifiers() == Qt::NoModifier && button->shortcut() == letter) return button->click();
  }
  QDialog::keyPressEvent(event);
}

KvMessageBoxDialog::Settings KvMessageBoxDialog::ReadType(unsigned type) {
  Settings settings;
  switch (type & 0xF) {
    case OkCancelButtons:
      settings.Buttons = {EAnswer::Ok, EAnswer::Cancel};
      break;
    case YesNoCancelButtons:
      settings.Buttons = {EAnswer::Yes, EAnswer::No, EAnswer::Cancel};
      break;
    case YesNoButtons:
      settings.Buttons = {EAnswer::Yes, EAnswer::No};
      break;
  }
  const unsigned icon = type & 0xF0;
  settings.Icon = icon == ErrorIcon                  ? "Error"
                  : icon == QuestionIcon             ? "Question"
                  : icon == WarningIcon || icon == 0 ? "Warning"
                                                     : "Information";
  settings.DefaultButton = (type >> 8) & 3;
  settings.DetectLinks = type & DetectLinks;
  settings.IsRTF = type & IsRTF;
  return settings;
}

int KvMessageBoxDialog::Show(QWidget* parent, const QString& caption, const QString& text, unsigned type) {
  Settings settings = ReadType(type);
  settings.Caption = caption;
  settings.Text = text;
  return KvMessageBoxDialog(parent, settings).DoModal();
}

}  // namespace ReactiveMFC
