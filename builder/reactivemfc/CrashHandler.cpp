// The handler runs in a process whose heap and locks may be in any state. So everything it needs is prepared at
// installation, and it calls only what is async-signal-safe. Asking and sending are left to a fresh process.

#include "builder/reactivemfc/CrashHandler.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>
#include <fcntl.h>
#include <link.h>
#include <pthread.h>
#include <sys/mman.h>
#include <unistd.h>

#include <QFile>
#include <atomic>
#include <cerrno>
#include <charconv>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <new>
#include <span>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

namespace ReactiveMFC {

namespace {

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#define VNB_HAS_SANITIZER
constexpr bool c_hasSanitizer = true;
#else
constexpr bool c_hasSanitizer = false;
#endif

constexpr char c_dumpVariable[] = "VNB_CRASH_DUMP";
constexpr int c_crashSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};
constexpr int c_mostFrames = 128;
constexpr unsigned c_secondsForDump = 10;

struct SPrepared {
  std::string dumpPath, program, reporter;
  std::vector<std::string> variables;
  std::vector<char*> environment;  // points into the variables, and ends with null
  pid_t process;
  std::terminate_handler nextTerminate;
  const char* (*getRenderer)();
};

std::atomic<SPrepared*> prepared = nullptr;  // never deleted: static destructors can crash, too
std::atomic_flag isCrashing;
thread_local const char* uncaughtType = nullptr;

/// A stack for the signal handlers of one thread, whose own stack may be the one that has overflowed.
class CSignalStack {
 public:
  CSignalStack() {
    const stack_t stack{.ss_sp = memory_, .ss_flags = 0, .ss_size = c_size};
    if (memory_ != MAP_FAILED) sigaltstack(&stack, nullptr);
  }
  CSignalStack(const CSignalStack&) = delete;
  ~CSignalStack() {
    const stack_t none{.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
    if (memory_ != MAP_FAILED && sigaltstack(&none, nullptr) == 0) munmap(memory_, c_size);
  }

 private:
  static constexpr size_t c_size = 256 << 10;  // costs memory only when it is used
  void* const memory_ = mmap(nullptr, c_size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK, -1, 0);
};

/// Writes at once and allocates nothing, so that a second fault leaves what is known so far.
class CDumpFile {
 public:
  explicit CDumpFile(const char* path) : handle_(open(path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600)) {}
  CDumpFile(const CDumpFile&) = delete;
  ~CDumpFile() { close(handle_); }

  CDumpFile& operator<<(std::string_view text) {
    [[maybe_unused]] const ssize_t written = write(handle_, text.data(), text.size());
    return *this;
  }
  /// In hexadecimal digits.
  CDumpFile& operator<<(uintptr_t number) {
    char digits[2 * sizeof number];
    return *this << std::string_view(digits, std::to_chars(digits, std::end(digits), number, 16).ptr);
  }

 private:
  const int handle_;
};

std::string_view GetPath(const link_map& module) {
  return *module.l_name ? module.l_name : prepared.load()->program.c_str();
}

/// From the notes of the loaded ELF file; empty without one.
std::span<const unsigned char> FindBuildId(const link_map& module) {
  const auto* const base = reinterpret_cast<const unsigned char*>(module.l_addr);
  if (!base || std::memcmp(base, ELFMAG, SELFMAG) != 0) return {};
  const auto& header = *reinterpret_cast<const ElfW(Ehdr)*>(base);
  for (const auto& segment : std::span(reinterpret_cast<const ElfW(Phdr)*>(base + header.e_phoff), header.e_phnum)) {
    if (segment.p_type != PT_NOTE) continue;
    const size_t alignment = segment.p_align == 8 ? 8 : 4;
    const auto align = [&](size_t size) { return (size + alignment - 1) / alignment * alignment; };
    for (size_t offset = 0; offset + sizeof(ElfW(Nhdr)) <= segment.p_memsz;) {
      const unsigned char* const start = base + segment.p_vaddr + offset;
      const auto& note = *reinterpret_cast<const ElfW(Nhdr)*>(start);
      const size_t content = align(sizeof note + note.n_namesz);
      if (note.n_type == NT_GNU_BUILD_ID) return {start + content, note.n_descsz};
      offset += align(content + note.n_descsz);
    }
  }
  return {};
}

void WriteStack(CDumpFile& dump) {
  void* frames[c_mostFrames];
  dump << "\nstack:\n";
  for (void* const frame : std::span(frames, size_t(backtrace(frames, c_mostFrames)))) {
    const auto address = reinterpret_cast<uintptr_t>(frame);
    dl_find_object found;
    if (_dl_find_object(frame, &found) == 0) {
      dump << GetPath(*found.dlfo_link_map) << " +0x" << address - found.dlfo_link_map->l_addr << "\n";
    } else {
      dump << "0x" << address << "\n";  // generated code, such as a shader of the software renderer
    }
  }
}

void WriteModules(CDumpFile& dump) {
  dump << "\nmodules (address, build id, path):\n";
  dl_find_object own;
  if (_dl_find_object(reinterpret_cast<void*>(&WriteModules), &own) != 0) return;
  const link_map* module = own.dlfo_link_map;
  while (module->l_prev) module = module->l_prev;
  for (; module; module = module->l_next) {
    dump << "0x" << module->l_addr << " ";
    for (const uintptr_t byte : FindBuildId(*module)) dump << (byte < 0x10 ? "0" : "") << byte;
    dump << " " << GetPath(*module) << "\n";
  }
}

/// The registers and the exception's text stay out: either may hold a patient's name.
void WriteCrashDump(int signal, const siginfo_t& information) {
  CDumpFile dump(prepared.load()->dumpPath.c_str());
  dump << "signal: SIG" << sigabbrev_np(signal) << "\n";
  const bool isFault = information.si_code > 0;  // not sent by a process
  if (isFault) dump << "address: 0x" << reinterpret_cast<uintptr_t>(information.si_addr) << "\n";
  if (uncaughtType) dump << "uncaught exception: " << uncaughtType << "\n";
  dump << "renderer: " << prepared.load()->getRenderer() << "\n";
  WriteStack(dump);
  WriteModules(dump);
}

void UnblockSignals() {
  sigset_t none;
  sigemptyset(&none);
  sigprocmask(SIG_SETMASK, &none, nullptr);
}

void StartReporter(SPrepared& crash) {
  if (_Fork() != 0) return;  // fork() would run the handlers of libraries, which take locks
  UnblockSignals();
  close_range(STDERR_FILENO + 1, UINT_MAX, 0);  // or the reporter would keep our file locks and windows alive
  char* const arguments[] = {crash.reporter.data(), nullptr};
  execve(arguments[0], arguments, crash.environment.data());
  _exit(EXIT_FAILURE);
}

void OnCrash(int signal, siginfo_t* information, void*) {
  if (getpid() == prepared.load()->process) {   // not in a child that is about to become another program
    while (isCrashing.test_and_set()) pause();  // another thread came first, and ends the process
    alarm(c_secondsForDump);                    // ends it if walking a damaged stack hangs
    WriteCrashDump(signal, *information);
    StartReporter(*prepared);
  }
  std::signal(signal, SIG_DFL);
  raise(signal);  // arrives when the handler returns; the system may write a core file then
}

[[noreturn]] void OnTerminate() {
  if (const std::type_info* const type = abi::__cxa_current_exception_type()) uncaughtType = type->name();
  prepared.load()->nextTerminate();
  std::abort();
}

SPrepared* Prepare(const QString& dumpPrefix, const QString& reporter, const char* (*getRenderer)()) {
  auto* const crash =
      new SPrepared{.dumpPath = QFile::encodeName(dumpPrefix).toStdString() + std::to_string(getpid()) + ".dmp",
                    .program = QFile::encodeName(QFile::symLinkTarget("/proc/self/exe")).toStdString(),
                    .reporter = QFile::encodeName(reporter).toStdString(),
                    .process = getpid(),
                    .nextTerminate = std::get_terminate(),
                    .getRenderer = getRenderer};
  crash->variables.push_back(c_dumpVariable + ('=' + crash->dumpPath));
  for (char** variable = environ; *variable; ++variable) crash->variables.emplace_back(*variable);
  for (std::string& variable : crash->variables) crash->environment.push_back(variable.data());
  crash->environment.push_back(nullptr);
  return crash;
}

}  // namespace

void InstallCrashHandler(const QString& dumpPrefix, const QString& reporter, const char* (*getRenderer)()) {
  if (c_hasSanitizer) return;
  prepared = Prepare(dumpPrefix, reporter, getRenderer);
  void* frame;
  backtrace(&frame, 1);  // the first call loads a library, which allocates
  new CSignalStack;      // serves this thread until the process ends

  struct sigaction action{};
  action.sa_sigaction = &OnCrash;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK;
  sigemptyset(&action.sa_mask);
  for (const int signal : c_crashSignals) sigaddset(&action.sa_mask, signal);  // a crash in the handler ends it all
  for (const int signal : c_crashSignals) sigaction(signal, &action, nullptr);
  std::set_terminate(&OnTerminate);
}

QString TakeDumpToReport() {
  const QString path = qEnvironmentVariable(c_dumpVariable);
  qunsetenv(c_dumpVariable);
  return path;
}

}  // namespace ReactiveMFC

#ifndef VNB_HAS_SANITIZER
/// Stands in front of the C library's function, because a new thread inherits no signal stack, and most threads are
/// started by libraries (oneTBB, Qt, the renderer) that offer no place to give them one.
extern "C" int pthread_create(pthread_t* thread, const pthread_attr_t* attributes, void* (*run)(void*),
                              void* argument) noexcept {
  static const auto create = reinterpret_cast<decltype(&pthread_create)>(dlsym(RTLD_NEXT, "pthread_create"));
  if (!ReactiveMFC::prepared) return create(thread, attributes, run, argument);

  struct SStart {
    void* (*run)(void*);
    void* argument;
  };
  const auto runWithSignalStack = [](void* handed) {
    const SStart start = *static_cast<SStart*>(handed);
    delete static_cast<SStart*>(handed);
    const ReactiveMFC::CSignalStack stack;
    return start.run(start.argument);
  };
  auto* const start = new (std::nothrow) SStart{run, argument};
  const int error = start ? create(thread, attributes, runWithSignalStack, start) : EAGAIN;
  if (error != 0) delete start;
  return error;
}
#endif
