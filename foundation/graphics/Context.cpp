#include "foundation/graphics/Context.h"

#include <epoxy/egl.h>
#include <malloc.h>

#include <vector>

#include "foundation/graphics/Exception.h"

namespace Graphics {
namespace {

#ifdef NDEBUG
constexpr EGLint c_debug = EGL_FALSE;
#else
constexpr EGLint c_debug = EGL_TRUE;  // errors are reported as soon as they are made
#endif

EGLContext MakeContext(EGLDisplay display) {
  constexpr EGLint attributes[] = {EGL_CONTEXT_MAJOR_VERSION,
                                   4,
                                   EGL_CONTEXT_MINOR_VERSION,
                                   5,
                                   EGL_CONTEXT_OPENGL_PROFILE_MASK,
                                   EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT,
                                   EGL_CONTEXT_OPENGL_DEBUG,
                                   c_debug,
                                   EGL_NONE};
  eglBindAPI(EGL_OPENGL_API);
  return eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, attributes);
}

bool CanDraw(EGLDisplay display) {
  if (display == EGL_NO_DISPLAY || !eglInitialize(display, nullptr, nullptr)) return false;
  if (!epoxy_has_egl_extension(display, "EGL_KHR_no_config_context") ||
      !epoxy_has_egl_extension(display, "EGL_KHR_surfaceless_context")) {
    return false;
  }
  const EGLContext context = MakeContext(display);
  if (context == EGL_NO_CONTEXT) return false;
  eglDestroyContext(display, context);
  return true;
}

EGLDisplay FindDisplay() {
  if (const EGLDisplay display = eglGetDisplay(EGL_DEFAULT_DISPLAY); CanDraw(display)) return display;
  if (epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_MESA_platform_surfaceless")) {
    const EGLDisplay display = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, nullptr, nullptr);
    if (CanDraw(display)) return display;
  }
  if (epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_EXT_platform_device") &&
      epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_EXT_device_enumeration")) {
    EGLint count = 0;
    eglQueryDevicesEXT(0, nullptr, &count);
    std::vector<EGLDeviceEXT> devices(static_cast<size_t>(count));
    eglQueryDevicesEXT(count, devices.data(), &count);
    for (const EGLDeviceEXT device : devices) {
      const EGLDisplay display = eglGetPlatformDisplayEXT(EGL_PLATFORM_DEVICE_EXT, device, nullptr);
      if (CanDraw(display)) return display;
    }
  }
  return EGL_NO_DISPLAY;
}

/// One for the process, never closed: other threads may still draw while it ends.
EGLDisplay GetDisplay() {
  static const EGLDisplay display = [] {
    // The software renderer frees its memory after every picture; returned to the system, it would cost a page fault
    // for each page of the next one, two thirds of the time.
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_TOP_PAD, 256 << 20);
    return FindDisplay();
  }();
  return display;
}

}  // namespace

CContext::CContext() : context_(EGL_NO_CONTEXT) {
  const EGLDisplay display = GetDisplay();
  if (display == EGL_NO_DISPLAY) throw CException(CException::Other, "This computer offers no OpenGL 4.5.");
  context_ = MakeContext(display);
  if (context_ == EGL_NO_CONTEXT) throw CException(CException::OutOfMemory, "No further OpenGL context can be made.");
}

CContext::~CContext() {
  Release();
  eglDestroyContext(GetDisplay(), context_);
}

void CContext::Use() {
  if (eglGetCurrentContext() == context_) return;
  eglBindAPI(EGL_OPENGL_API);
  if (eglMakeCurrent(GetDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, context_)) return;
  if (eglGetError() == EGL_CONTEXT_LOST) throw CException(CException::DeviceLost, "The graphics device was lost.");
  throw CException(CException::Other, "The graphics device is in use on another thread.");
}

void CContext::Release() {
  if (eglGetCurrentContext() == context_) {
    eglMakeCurrent(GetDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
  }
}

}  // namespace Graphics
