#pragma once

#include <QPushButton>
#include <QTimer>
#include <deque>
#include <functional>
#include <set>
#include <stdexcept>

#include "builder/reactivemfc/MessageBoxDialog.h"
#include "builder/reactivemfc/PropertySheet.h"
#include "tests/support/WidgetApplication.h"

/// Clicks the button with this text; throws when there is none.
inline void Press(QWidget& window, const QString& text) {
  for (QPushButton* const button : window.findChildren<QPushButton*>()) {
    if (button->text().remove('&') == text) return QTest::mouseClick(button, Qt::LeftButton);
  }
  throw std::runtime_error(("no " + text).toStdString());
}

/// Answers the program's dialogs, in the order in which they are expected; an answer may open further ones. Any other
/// fails the test.
class CAnswers {
 public:
  using Answer = std::function<void(QWidget&)>;

  CAnswers() {
    // Queued: a timer does not fire again while its own call is running.
    QObject::connect(&timer_, &QTimer::timeout, &timer_, [this] { look(); }, Qt::QueuedConnection);
    timer_.start(10);
  }
  ~CAnswers() {
    for (const auto& [title, answer] : expected_) ADD_FAILURE() << "never asked: " << title.toStdString();
  }

  void Expect(const QString& title, Answer answer) { expected_.emplace_back(title, std::move(answer)); }

 private:
  void look() {
    QWidget* const dialog = QApplication::activeModalWidget();
    if (!dialog || !dialog->isVisible() || answering_.contains(dialog)) return;
    if (!expected_.empty() && dialog->windowTitle() == expected_.front().first) {
      const Answer answer = std::move(expected_.front().second);
      expected_.pop_front();
      run(answer, *dialog);
    } else if (dynamic_cast<ReactiveMFC::KvMessageBoxDialog*>(dialog)) {
      ADD_FAILURE() << dialog->accessibleDescription().toStdString();
      dialog->close();
    } else if (dynamic_cast<ReactiveMFC::CPropertySheet*>(dialog)) {
      ADD_FAILURE() << "asked again: " << dialog->windowTitle().toStdString();
      dialog->close();
    }
  }
  void run(const Answer& answer, QWidget& dialog) {
    answering_.insert(&dialog);
    try {
      answer(dialog);
    } catch (const std::exception& failure) {
      ADD_FAILURE() << failure.what() << " in " << dialog.windowTitle().toStdString();
      dialog.close();
    }
    answering_.erase(&dialog);
  }

  QTimer timer_;
  std::deque<std::pair<QString, Answer>> expected_;
  std::set<const QWidget*> answering_;
};
