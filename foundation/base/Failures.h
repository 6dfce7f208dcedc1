#pragma once

#include <exception>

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
