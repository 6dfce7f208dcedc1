// Mesa and oneTBB are built without the thread sanitizer, which therefore misses how they order their work. So what
// happens inside them is left out, and our parallel loops stay on the thread that starts them.

#include <tbb/global_control.h>

extern "C" const char* __tsan_default_options() { return "ignore_noninstrumented_modules=1"; }

static const tbb::global_control c_noTaskThreads(tbb::global_control::max_allowed_parallelism, 1);
