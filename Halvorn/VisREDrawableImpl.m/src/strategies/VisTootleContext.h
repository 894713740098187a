#pragma once

#include <cstdint>
#include <cstdio>
#include <span>

#include "System/QORUnicodeString.h"
#include "TriangleOrder/VisTootle.h"

// The process's link to the library that reorders triangles, with its switches and its log. It has no lock:
// one mesh is optimised at a time.
class QOR_EXPORT VisTootleContext {
 public:
  enum Algorithm : uint32_t { VertexCacheOnly, Full, Fast };  // others optimise nothing
  enum Granularity : uint32_t { ByRange, ByRep };

  struct Statistics {
    float cacheEfficiency = 0, overdraw = 0;
  };
  struct EntryPoints {
    decltype(::TootleOptimizeVertexMemory)* TootleOptimizeVertexMemory;
    decltype(::TootleMeasureCacheEfficiency)* TootleMeasureCacheEfficiency;
    decltype(::TootleMeasureOverdraw)* TootleMeasureOverdraw;
    decltype(::TootleOptimizeVCache)* TootleOptimizeVCache;
    decltype(::TootleOptimize)* TootleOptimize;
    decltype(::TootleFastOptimize)* TootleFastOptimize;
    decltype(::TootleInit)* TootleInit;
    decltype(::TootleCleanup)* TootleCleanup;
  };

  static VisTootleContext& GetInstance();
  // Never without the library.
  bool GetTootleEnabled() const { return _isLoaded && _isEnabled; }
  void SetTootleEnabled(bool on) { _isEnabled = on; }
  const EntryPoints& GetEntryPoints() const { return _entries; }

  // The first empties the log and the sums; the second writes the sums.
  void OpenTootleLog();
  void CloseTootleLog();
  bool IsFileOpen() const { return _log; }
  // Nothing happens while the log is closed.
  void Log(const char* name, float value);
  void Log(const char* text, const void* pointer = nullptr);
  void Log(int number, const void* pointer = nullptr);
  void LogArray(const char* name, std::span<const uint32_t> values);
  void LogArray(const char* name, std::span<const float> values);
  void LogArrayVpos(const char* name, const float* vertices, uint32_t count, uint32_t stride);
  [[gnu::format(printf, 2, 3)]] void Print(const char* format, ...);

  uint32_t algorithm = VertexCacheOnly;
  uint32_t granularity = ByRange;
  bool measuresCacheEfficiency = false;
  bool measuresOverdraw = false;
  bool logsArrays = false;
  bool reordersVertices = false;
  Statistics original, optimized;  // sums since the log was opened
  QORUnicodeString logPath;

 private:
  VisTootleContext();
  ~VisTootleContext();
  bool LoadTootleLib();
  void LogValues(const char* name, size_t count, auto print);

  EntryPoints _entries{};
  bool _isEnabled = false;
  bool _isLoaded;
  std::FILE* _log = nullptr;
};
