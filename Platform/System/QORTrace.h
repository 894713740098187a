#pragma once

#include <atomic>
#include <cstdint>

#include "System/QORExport.h"

// Traces are off unless the environment variable QORSysTraces names them
// ("VisGPUStorage,QORFreeTypeTextGPTrace"). Their lines go to standard error.

// A trace that lasts: a global one is `constinit`.
class QOR_EXPORT QORTrace {
 public:
  constexpr explicit QORTrace(const char* name, const char* description = "", int = 0, const char* = "STDERR",
                              int = 1024)
      : _name(name), _description(description) {}

  const char* GetName() const { return _name; }
  const char* GetDescription() const { return _description; }
  // Asks the environment once.
  bool IsActive() const {
    const State state = _state.load(std::memory_order_relaxed);
    return state == Unknown ? AskEnvironment() : state == On;
  }
  void SetActive(bool active) { _state = active ? On : Off; }
  // Nothing while the trace is off.
  [[gnu::format(printf, 2, 3)]] void Print(const char* format, ...) const;

 private:
  enum State : uint8_t { Unknown, Off, On };

  bool AskEnvironment() const;

  const char* _name;
  const char* _description;
  mutable std::atomic<State> _state{Unknown};
};

// A trace of one object or operation. While it is switched off its handle is null, and callers format
// nothing:
//   if (_trace) _trace->Info("%s,%s", text, family);
class QOR_EXPORT ZMOSysTrace {
 public:
  [[gnu::format(printf, 2, 3)]] void Info(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void Warning(const char* format, ...) const;
  [[gnu::format(printf, 4, 5)]] void Error(const char* sourceFile, int32_t line, const char* format,
                                           ...) const;

 private:
  friend void ZMOSysTraceCreate__(ZMOSysTrace*& handle, const char* name);
  friend void ZMOSysTraceDestroy__(ZMOSysTrace*& handle);
  explicit ZMOSysTrace(const char* name);
  ~ZMOSysTrace();

  char* _name;
};

QOR_EXPORT void ZMOSysTraceCreate__(ZMOSysTrace*& handle, const char* name);
QOR_EXPORT void ZMOSysTraceDestroy__(ZMOSysTrace*& handle);

// Tells which step of an operation failed: QORSysBftier(200, "QORGeomVisuTessParamAccess::GetParam"). A trace
// named QORSysBftier.
QOR_EXPORT void QORSysBftier(int step, const char* operation, int = 0);
