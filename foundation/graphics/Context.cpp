#include "foundation/graphics/Context.h"

#include <epoxy/egl.h>
#include <malloc.h>

#include <atomic>
#include <cstring>
#include <vector>

#include "foundation/graphics/Exception.h"
#include "foundation/graphics/Renderer.h"

namespace Graphics {
namespace {

#ifdef NDEBUG
constexpr EGLint c_debug = EGL_FALSE;
#else
constexpr EGLint c_debug = EGL_TRUE;  // errors are reported as soon as they are made
#endif

std::atomic<const char*> rendererName = "";

EGLContext MakeContext(EGLDisplay display, std::vector<EGLint> attributes) {
  attributes.push_back(EGL_NONE);
  eglBindAPI(EGL_OPENGL_API);
  return eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, attributes.data());
}

/// One of OpenGL 4.5 that tells of a reset of the driver, if the driver offers that.
EGLContext MakeDrawingContext(EGLDisplay display) {
  const std::vector<EGLint> plain = {EGL_CONTEXT_MAJOR_VERSION,       4,
                                     EGL_CONTEXT_MINOR_VERSION,       5,
                                     EGL_CONTEXT_OPENGL_PROFILE_MASK, EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT,
                                     EGL_CONTEXT_OPENGL_DEBUG,        c_debug};
  std::vector<EGLint> notifying = plain;
  notifying.insert(notifying.end(), {EGL_CONTEXT_OPENGL_RESET_NOTIFICATION_STRATEGY, EGL_LOSE_CONTEXT_ON_RESET});
  const EGLContext context = MakeContext(display, notifying);
  return context != EGL_NO_CONTEXT ? context : MakeContext(display, plain);
}

std::string AskRendererName(EGLDisplay display, EGLContext context) {
  if (!eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context)) return {};
  const auto ask = [](GLenum what) {
    const auto* const text = reinterpret_cast<const char*>(glGetString(what));
    return std::string(text ? text : "?");
  };
  std::string name = ask(GL_RENDERER) + ", OpenGL " + ask(GL_VERSION);
  eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
  return name;
}

/// `renderer` gets the name of the display's if that can draw, or if it is the first that answers at all.
bool CanDraw(EGLDisplay display, std::string& renderer) {
  if (display == EGL_NO_DISPLAY || !eglInitialize(display, nullptr, nullptr)) return false;
  if (!epoxy_has_egl_extension(display, "EGL_KHR_no_config_context") ||
      !epoxy_has_egl_extension(display, "EGL_KHR_surfaceless_context")) {
    return false;
  }
  EGLContext context = MakeDrawingContext(display);
  const bool canDraw = context != EGL_NO_CONTEXT;
  if (!canDraw && renderer.empty()) context = MakeContext(display, {});  // of whatever version
  if (context == EGL_NO_CONTEXT) return false;
  renderer = AskRendererName(display, context);
  eglDestroyContext(display, context);
  return canDraw;
}

EGLDisplay FindDisplay(std::string& renderer) {
  if (const EGLDisplay display = eglGetDisplay(EGL_DEFAULT_DISPLAY); CanDraw(display, renderer)) return display;
  if (epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_MESA_platform_surfaceless")) {
    const EGLDisplay display = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, nullptr, nullptr);
    if (CanDraw(display, renderer)) return display;
  }
  if (epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_EXT_platform_device") &&
      epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_EXT_device_enumeration")) {
    EGLint count = 0;
    eglQueryDevicesEXT(0, nullptr, &count);
    std::vector<EGLDeviceEXT> devices(static_cast<size_t>(count));
    eglQueryDevicesEXT(count, devices.data(), &count);
    for (const EGLDeviceEXT device : devices) {
      const EGLDisplay display = eglGetPlatformDisplayEXT(EGL_PLATFORM_DEVICE_EXT, device, nullptr);
      if (CanDraw(display, renderer)) return display;
    }
  }
  return EGL_NO_DISPLAY;
}

/// The software renderer frees its memory after every picture; returned to the system, it would cost a page fault for
/// each page of the next one, two thirds of the time. This holds for the whole process, so no other driver gets it.
void KeepFreedMemory() {
  mallopt(M_TRIM_THRESHOLD, 1 << 30);
  mallopt(M_TOP_PAD, 256 << 20);
}

/// One for the process, never closed: other threads may still draw while it ends.
EGLDisplay GetDisplay() {
  static const EGLDisplay display = [] {
    std::string renderer;
    const EGLDisplay found = FindDisplay(renderer);
    rendererName = strdup(renderer.c_str());  // never freed: a crash at the very end asks for it, too
    if (found != EGL_NO_DISPLAY && renderer.starts_with("llvmpipe")) KeepFreedMemory();
    return found;
  }();
  return display;
}

CException MakeLostException() { return {CException::DeviceLost, WithRendererName("The graphics device was lost.")}; }

}  // namespace

const char* GetRendererName() noexcept { return rendererName; }

std::string WithRendererName(const std::string& text) {
  return text + "\nRenderer: " + (*GetRendererName() ? GetRendererName() : "none");
}

CContext::CContext() : context_(EGL_NO_CONTEXT) {
  const EGLDisplay display = GetDisplay();
  if (display == EGL_NO_DISPLAY) {
    throw CException(CException::Other, WithRendererName("This computer offers no OpenGL 4.5."));
  }
  context_ = MakeDrawingContext(display);
  if (context_ == EGL_NO_CONTEXT) {
    throw CException(CException::OutOfMemory, WithRendererName("No further OpenGL context can be made."));
  }
}

CContext::~CContext() {
  Release();
  eglDestroyContext(GetDisplay(), context_);
}

void CContext::Use() {
  if (eglGetCurrentContext() == context_) return;
  eglBindAPI(EGL_OPENGL_API);
  if (eglMakeCurrent(GetDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, context_)) return;
  if (eglGetError() == EGL_CONTEXT_LOST) throw MakeLostException();
  throw CException(CException::Other, "The graphics device is in use on another thread.");
}

void CContext::CheckReset() {
  // The driver may tell of a reset only once, but the context stays useless.
  isLost_ = isLost_ || glGetGraphicsResetStatus() != GL_NO_ERROR;
  if (isLost_) throw MakeLostException();
}

void CContext::Fail(int kind, const std::string& text) {
  CheckReset();
  throw CException(kind, WithRendererName(text));
}

void CContext::Release() {
  if (eglGetCurrentContext() == context_) {
    eglMakeCurrent(GetDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
  }
}

}  // namespace Graphics
