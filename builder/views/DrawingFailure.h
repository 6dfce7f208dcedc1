#pragma once

#include <exception>

/// Tells the operator why a scene cannot be drawn, in the next update cycle: no message may open while a window paints.
///
/// Each reason is told once in a run, though all scenes meet it and try again twice a second. A lost device is not
/// told, since the next frame has a new one.
void ReportDrawingFailure(std::exception_ptr failure);
