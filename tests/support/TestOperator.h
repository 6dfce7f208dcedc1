#pragma once

#include <QStringList>
#include <algorithm>
#include <atomic>
#include <future>
#include <mutex>

#include "builder/framework/Operator.h"

/// Stands at the program's side in tests: hears all, agrees or refuses, and cancels when told to.
///
///     CTestOperator& user = CTestOperator::Install();
struct CTestOperator : IOperator {
  static CTestOperator& Install() {
    auto user = std::make_unique<CTestOperator>();
    CTestOperator& installed = *user;
    SetOperator(std::move(user));
    return installed;
  }

  EAnswer Ask(EIcon, const QString&, const QString& text, const std::vector<EAnswer>& answers) override {
    texts.append(text);
    return std::ranges::find(answers, answer) != answers.end() ? answer : answers.front();
  }
  bool RunBusy(const QString&, const std::function<void(CProgress&)>& work) override {
    CSteps progress(*this);
    std::async(std::launch::async, [&] { work(progress); }).get();  // as with windows
    return !progress.IsCancelled();
  }

  QStringList texts;             // what was asked and told
  EAnswer answer = EAnswer::Ok;  // the first one where it is not among those offered
  QString cancelAt;              // the name of a step
  QStringList steps;             // of all busy work

 private:
  struct CSteps : CProgress {
    explicit CSteps(CTestOperator& user) : user(user) {}
    void SetStep(const QString& name, double) override {
      const std::lock_guard lock(mutex);
      if (user.steps.isEmpty() || user.steps.back() != name) user.steps.append(name);
      if (name == user.cancelAt) isCancelled = true;
    }
    bool IsCancelled() const override { return isCancelled; }

    CTestOperator& user;
    std::mutex mutex;
    std::atomic<bool> isCancelled = false;
  };
};
