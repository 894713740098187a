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

// The engine's general log and the one of its draw information. The lines go where all reports go, see
// QORReportSink.h; information only while the trace "VKL" is on.
enum vLogLevel { vLogLevel_Error = 4, vLogLevel_Information = 5 };
QOR_EXPORT void LogDefault(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));
QOR_EXPORT void LogKvfx(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));
QOR_EXPORT void SetInformationLogged(bool);

}  // namespace VKL
