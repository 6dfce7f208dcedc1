#pragma once

#include <string>

namespace Graphics {

/// An OpenGL 4.5 context that needs no window: it draws into framebuffers of its own.
class CContext {
 public:
  CContext();
  ~CContext();
  CContext(const CContext&) = delete;
  CContext& operator=(const CContext&) = delete;

  /// Makes it current on this thread unless it is.
  void Use();
  void Release();

  // While it is current:

  /// Throws `DeviceLost` when the driver has been reset. It ignores all calls from then on.
  void CheckReset();
  /// Throws what the driver could not do, and names the renderer. After a reset everything fails, so that goes first.
  [[noreturn]] void Fail(int kind, const std::string& text);

 private:
  void* context_;
  bool isLost_ = false;
};

}  // namespace Graphics
