/*
 * Finds the functions of the triangle library at run time and writes a text log of its
 * measurements. The single context is made at the first GetInstance call, and the library stays
 * initialised until the context is destroyed. Callers open the log, optimise meshes, which print
 * and add to the sums, and then close it, which writes the sums. All text goes through Print,
 * which does nothing while the log is closed.
 */
#include "strategies/VisTootleContext.h"

#include <cstdarg>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>

#include "System/QORFiles.h"
#include "System/QORNumericLocale.h"
#include "System/QORThrLibraryManager.h"

namespace {

unsigned GetLowBits(const void* pointer) {
  return static_cast<unsigned>(reinterpret_cast<uintptr_t>(pointer));
}

}  // namespace

VisTootleContext& VisTootleContext::GetInstance() {
  static VisTootleContext context;
  return context;
}

// The order of the members matters: _entries is declared before _isLoaded, so its initialiser has
// run when LoadTootleLib fills it. The other way round it would set the pointers just found back
// to null.
VisTootleContext::VisTootleContext()
    : logPath((std::filesystem::path(QORGetTempDirectory().ConvertToChar()) / "TootleLog.txt").c_str()),
      _isLoaded(LoadTootleLib()) {}

VisTootleContext::~VisTootleContext() {
  CloseTootleLog();
  if (std::exchange(_isLoaded, false)) _entries.TootleCleanup();
}

bool VisTootleContext::LoadTootleLib() {
#define FIND(name)                                            \
  (_entries.name = reinterpret_cast<decltype(_entries.name)>( \
       QORThrLibraryManager::GetFunctionAddress("VisTootle.dll", #name)))
  // The first function that isn't found ends the search. TootleInit is then not called, and the
  // destructor skips TootleCleanup as well.
  if (!(FIND(TootleOptimizeVertexMemory) && FIND(TootleMeasureCacheEfficiency) &&
        FIND(TootleMeasureOverdraw) && FIND(TootleOptimizeVCache) && FIND(TootleOptimize) &&
        FIND(TootleFastOptimize) && FIND(TootleInit) && FIND(TootleCleanup)))
    return false;
#undef FIND
  _entries.TootleInit();
  return true;
}

// Anybody may have put a link under that name into the temporary folder.
void VisTootleContext::OpenTootleLog() {
  // Writes the sums of the former log, which are set to zero below.
  CloseTootleLog();
  const int file = open(logPath.ConvertToChar(), O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC, 0600);
  // If fdopen fails, nothing else owns the descriptor, so it has to be closed here.
  if (file >= 0 && !(_log = fdopen(file, "w"))) close(file);
  original = optimized = {};
}

void VisTootleContext::CloseTootleLog() {
  if (!_log) return;
  if (measuresCacheEfficiency) {
    Log("ModelOrigVCacheEfficiency", original.cacheEfficiency);
    Log("ModelOptimVCacheEfficiency", optimized.cacheEfficiency);
  }
  if (measuresOverdraw) {
    Log("ModelOrigOverDraw", original.overdraw);
    Log("ModelOptimOverDraw", optimized.overdraw);
  }
  std::fclose(std::exchange(_log, nullptr));
}

void VisTootleContext::Print(const char* format, ...) {
  if (!_log) return;
  // In a locale with decimal commas the numbers would run into the commas that separate array
  // values.
  const QORNumericLocaleC withPoints;
  va_list arguments;
  va_start(arguments, format);
  std::vfprintf(_log, format, arguments);
  va_end(arguments);
  if (std::string_view(format).ends_with('\n')) std::fflush(_log);
}

void VisTootleContext::Log(const char* name, float value) {
  Print("%s = %f\n", name, value);
}

void VisTootleContext::Log(const char* text, const void* pointer) {
  pointer ? Print("%s  %x \n", text, GetLowBits(pointer)) : Print("%s \n", text);
}

void VisTootleContext::Log(int number, const void* pointer) {
  Log(std::to_string(number).c_str(), pointer);
}

void VisTootleContext::LogValues(const char* name, size_t count, auto print) {
  constexpr size_t Line = 50;
  if (!_log) return;
  Print("%s\n", name);
  for (size_t i = 0; i < count; ++i) {
    print(i);
    if (i % 3 == 2) Print("  ");
    // Breaks follow the indices 50, 100 and so on, so the first full line has 51 values and later
    // ones 50.
    if ((i != 0 && i % Line == 0) || i + 1 == count) Print("\n");
  }
}

void VisTootleContext::LogArray(const char* name, std::span<const uint32_t> values) {
  LogValues(name, values.size(), [&](size_t i) { Print("%u,", values[i]); });
}

void VisTootleContext::LogArray(const char* name, std::span<const float> values) {
  LogValues(name, values.size(), [&](size_t i) { Print("%f,", values[i]); });
}

void VisTootleContext::LogArrayVpos(const char* name, const float* vertices, uint32_t count,
                                    uint32_t stride) {
  // The stride is turned from bytes into floats. With 32 bytes, i = 7 reads float 2 * 8 + 1 = 17,
  // the y of the third vertex.
  LogValues(name, size_t{3} * count,
            [&](size_t i) { Print("%f,", vertices[i / 3 * (stride / sizeof(float)) + i % 3]); });
}
