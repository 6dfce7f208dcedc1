#pragma once

#include <string>

namespace Graphics {

/// The graphics card or software renderer with its driver, such as "llvmpipe (LLVM 15.0.6, 256 bits), OpenGL 4.5 (Core
/// Profile) Mesa 22.3.6". Empty until the process has asked for its first device. A signal handler may call it.
const char* GetRendererName() noexcept;

/// The text of a failure with a line that names the renderer: whoever is asked for help needs that first.
std::string WithRendererName(const std::string& text);

}  // namespace Graphics
