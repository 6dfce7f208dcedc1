#pragma once

#include <QString>
#include <functional>
#include <memory>
#include <vector>

/// How long work tells the operator where it is, and learns that it is no longer wanted. From any thread.
/// The base itself shows nothing and is never cancelled.
class CProgress {
 public:
  virtual ~CProgress() = default;

  /// Names the step that is running and how much of the whole is done, from 0 to 1.
  virtual void SetStep(const QString& /*name*/, double /*fraction*/) {}
  virtual bool IsCancelled() const { return false; }
  /// What cancelling means from now on: "Skip Reports", when the rest is done for good. Empty: nothing any more.
  virtual void SetCancelText(const QString&) {}
};

/// `Danger` is a warning whose first answer must be chosen on purpose: Enter, which a scanner sends too, gives the
/// last.
enum class EIcon { Error, Warning, Question, Danger };
enum class EAnswer { Ok, Cancel, Yes, No };

/// How the program asks and informs whoever works with it.
///
/// The base serves runs without a user interface: it writes to the error stream and takes the last answer, so callers
/// put the one that changes nothing there.
struct IOperator {
  virtual ~IOperator() = default;

  virtual EAnswer Ask(EIcon icon, const QString& title, const QString& text,
                      const std::vector<EAnswer>& answers = {EAnswer::Ok});
  /// Does the work on another thread while the window keeps painting. Nothing else touches the state meanwhile, so the
  /// work may. False: the operator cancelled. An exception of the work comes out of here.
  virtual bool RunBusy(const QString& title, const std::function<void(CProgress&)>& work);
};

IOperator& Operator();                               // for the user-interface thread
void SetOperator(std::unique_ptr<IOperator> value);  // null: the base again
