#pragma once

#include <QString>
#include <exception>
#include <new>

/// Why something failed, in words for the operator.
inline QString GetReason(const std::exception& failure) {
  return dynamic_cast<const std::bad_alloc*>(&failure) ? "There is not enough memory." : failure.what();
}

/// What could not be done, and the reason below it.
inline QString Explain(const QString& text, const std::exception& failure) {
  return text + "\n\n" + GetReason(failure);
}

/// Keeps the first exception of several calls that must all be made.
class CFailures {
 public:
  template <class Function>
  void Guard(Function&& function) {
    try {
      function();
    } catch (...) {
      if (!first_) first_ = std::current_exception();
    }
  }
  /// Does nothing when all went well.
  void Throw() const {
    if (first_) std::rethrow_exception(first_);
  }

 private:
  std::exception_ptr first_;
};
