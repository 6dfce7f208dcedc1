#include <gtest/gtest.h>

#include <QLabel>
#include <QPushButton>
#include <QTimer>

#include "builder/reactivemfc/FileDialogs.h"
#include "builder/reactivemfc/MessageBoxDialog.h"
#include "builder/reactivemfc/ProgressDialog.h"
#include "builder/reactivemfc/RTF.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;

namespace {

using M = KvMessageBoxDialog;

QStringList GetButtons(QWidget& box) {
  QStringList texts;
  for (auto* const button : box.findChildren<QPushButton*>()) {
    texts << (button->isDefault() ? "*" : "") + button->text();
  }
  return texts;
}

/// Runs the box, with a key pressed on whatever has the focus.
int Answer(unsigned type, Qt::Key key, QStringList* buttons = nullptr) {
  QTimer::singleShot(0, [=] {
    QWidget* const box = QApplication::activeModalWidget();
    ASSERT_TRUE(QTest::qWaitForWindowActive(box));
    if (buttons) *buttons = GetButtons(*box);
    QTest::keyClick(QApplication::focusWidget(), key);
  });
  return M::Show(nullptr, "Caption", "Text", type);
}

}  // namespace

TEST(MessageBox, TypesGiveButtonsAndAnswers) {
  EnsureWidgetApplication();
  struct {
    unsigned type;
    Qt::Key key;
    QStringList buttons;
    int answer;
  } const cases[] = {
      {0, Qt::Key_Return, {"*&OK"}, M::Ok},
      {0, Qt::Key_Escape, {"*&OK"}, M::Cancel},
      {0x24, Qt::Key_Return, {"*&Yes", "&No"}, M::Yes},
      {0x34, Qt::Key_Escape, {"*&Yes", "&No"}, M::Cancel},
      {0x33, Qt::Key_N, {"*&Yes", "&No", "&Cancel"}, M::No},
      {0x203, Qt::Key_Return, {"&Yes", "&No", "*&Cancel"}, M::Cancel},
      {0x103, Qt::Key_Space, {"&Yes", "*&No", "&Cancel"}, M::No},
      {0x301, Qt::Key_Space, {"*&OK", "&Cancel"}, M::Ok},
      {5, Qt::Key_Return, {"*&OK"}, M::Ok},
  };
  for (const auto& row : cases) {
    QStringList buttons;
    EXPECT_EQ(Answer(row.type, row.key, &buttons), row.answer) << std::hex << row.type;
    EXPECT_EQ(buttons, row.buttons) << std::hex << row.type;
  }
}

TEST(MessageBox, ClosedWithoutAnAnswerIsTheLastOne) {
  EnsureWidgetApplication();
  CWindowOperator windows;
  QTimer::singleShot(0, [] { QTest::keyClick(QApplication::activeModalWidget(), Qt::Key_Escape); });
  EXPECT_EQ(windows.Ask(EIcon::Question, "", "Replace?", {EAnswer::Yes, EAnswer::No}), EAnswer::No);
}

TEST(MessageBox, EnterAgreesToNothingDangerous) {
  EnsureWidgetApplication();
  for (const auto& [icon, answer] : {std::pair{EIcon::Warning, EAnswer::Yes}, {EIcon::Danger, EAnswer::No}}) {
    QTimer::singleShot(0, [] { QTest::keyClick(QApplication::activeModalWidget(), Qt::Key_Return); });
    EXPECT_EQ(CWindowOperator().Ask(icon, "", "Start it?", {EAnswer::Yes, EAnswer::No}), answer);
  }
}

TEST(MessageBox, TextsAreNoMarkupAndFitTheScreen) {
  EnsureWidgetApplication();
  M::Settings settings{.Text = "<a href=\"file:///bin/sh\">x</a>"};
  M plain(nullptr, settings);
  EXPECT_EQ(plain.findChild<QLabel*>()->textFormat(), Qt::PlainText);

  settings.Text = QString("A long line of words that goes on. ").repeated(20);
  M wide(nullptr, settings);
  wide.show();
  EXPECT_LE(wide.findChild<QLabel*>()->width(), wide.screen()->availableSize().width() * 4 / 5);
  M narrow(nullptr, {.Text = settings.Text, .IsNarrow = true});
  EXPECT_LE(narrow.findChild<QLabel*>()->width(), narrow.fontMetrics().horizontalAdvance(QString(81, 'n')));

  settings.Text = "File:\n4711_" + QString("Mueller_").repeated(8) + "L.stl";
  M name(nullptr, settings);
  const auto* const label = name.findChild<QLabel*>();
  EXPECT_GE(label->width(), label->fontMetrics().horizontalAdvance(settings.Text.split('\n').back()));

  settings.Text = QString("line\n").repeated(500);
  M high(nullptr, settings);
  high.show();
  EXPECT_LT(high.height(), high.screen()->availableSize().height()) << "its buttons must be reached";
}

TEST(MessageBox, LinksAndRTF) {
  EXPECT_EQ(ConvertTextToHtml("see https://a.b/c?x=1&y=2. <b>\nnext"),
            "see <a href=\"https://a.b/c?x=1&amp;y=2\">https://a.b/c?x=1&amp;y=2</a>. &lt;b&gt;<br>next");
  EXPECT_EQ(ConvertRTFToHtml("{\\rtf1{\\fonttbl{\\f0 Arial;}}A {\\b b}\\'e4\\u8364?<\\par c}"),
            "A <span style=\"font-weight:bold;\">b</span>ä€&lt;<br>c");
  EXPECT_EQ(ConvertRTFToHtml("{\\rtf1{\\colortbl;\\red1\\green2\\blue3;}\\cf1 x\\"),
            "<span style=\"color:rgb(1,2,3);\">x</span>");
  EXPECT_EQ(ConvertRTFToHtml("{\\rtf1 \\u8364\\'80 {\\b\\u228}C:\\Ärzte}"),
            "€ <span style=\"font-weight:bold;\">ä</span>C:Ärzte");
}

TEST(StringDialog, ReturnsTheTextOnlyWhenConfirmed) {
  EnsureWidgetApplication();
  QString text = "old";
  const auto type = [](Qt::Key last) {
    QTimer::singleShot(0, [last] {
      ASSERT_TRUE(QTest::qWaitForWindowActive(QApplication::activeModalWidget()));
      QTest::keyClicks(QApplication::focusWidget(), "new");
      QTest::keyClick(QApplication::focusWidget(), last);
    });
  };
  type(Qt::Key_Escape);
  EXPECT_FALSE(ShowStringDialog(nullptr, "Title", text, false));
  EXPECT_EQ(text, "old");
  type(Qt::Key_Return);
  EXPECT_TRUE(ShowStringDialog(nullptr, "Title", text, false));
  EXPECT_EQ(text, "new") << "all of it was selected";
}
