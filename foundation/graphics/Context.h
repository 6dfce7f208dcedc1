#pragma once

#include <cstdint>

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

 private:
  void* context_;
};

}  // namespace Graphics
