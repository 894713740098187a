#pragma once

#include <cstddef>

#include "System/QORExport.h"
#include "System/QORThrLibraryManager.h"

// Marks a block for a profiler. There is none yet, and nothing depends on one.
#define VKL_PROFILE_SCOPE(name) static_cast<void>(0)

namespace VKL {

struct vDynamicLoader {
  // Whether the name is one that entries may be asked of. Opens nothing: the library may need ours first.
  static bool PreloadLibrary(const char* name) { return QORThrLibraryManager::IsKnown(name); }
};

// Two roads that lead to different results, so that comparisons set them before first use.
QOR_EXPORT bool IsDrawOrderActivated();  // off unless set
QOR_EXPORT void SetDrawOrderActivated(bool);
QOR_EXPORT bool IsSSE4Supported();  // as the processor says unless forbidden
QOR_EXPORT void SetSSE4Allowed(bool);

QOR_EXPORT void ParallelMemCpy(void* destination, const void* source, size_t size);

// The engine's general log and the one of its draw information. Errors go to standard error, information only
// once the level is raised.
enum vLogLevel { vLogLevel_Error = 4, vLogLevel_Information = 5 };
QOR_EXPORT void LogDefault(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));
QOR_EXPORT void LogKvfx(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));
QOR_EXPORT void SetLogLevel(int highest);

// Receives every line, whatever its level, in place of standard error; null takes it away. Returns the one
// before.
using vLogSink = void (*)(const char* log, int level, const char* text);
QOR_EXPORT vLogSink SetLogSink(vLogSink);

}  // namespace VKL
