#pragma once

#include <cstddef>
#include <cstdint>

#include "System/QORExport.h"
#include "base/QORVizAllocator.h"

class QORAABox;
class QORRep;

// What a drawable keeps with a rep. Drawables of particular reps derive from it.
class QOR_EXPORT vDrawableData {
 public:
  enum Flag : uint16_t {
    Compilable = 1,
    CompilationForced = 2,  // whether the rep is compilable was said, not found out
    SurvivesClear = 4       // stays when the rep's draw information is dropped
  };
  static constexpr unsigned kDefaultFlagsCount = 3;

  static void* operator new(size_t size) { return QORVizAllocator::PermanentNew(size); }
  static void operator delete(void* data) { QORVizAllocator::PermanentDeallocate(data); }

  explicit vDrawableData(uint16_t flags = 0) : _flags(flags) {}

  virtual void Destroy() { delete this; }
  virtual size_t GetSizeInBytes() const { return sizeof(*this); }
  // False without a box of its own.
  virtual bool GetAABox(QORAABox&) const { return false; }

  bool IsCompilable() const { return _flags & Compilable; }
  // What is forced stays. Answers whether it now is as asked.
  bool SetCompilable(bool compilable) {
    if (!IsCompilationForcedMode()) SetFlag(Compilable, compilable);
    return IsCompilable() == compilable;
  }
  bool IsCompilationForcedMode() const { return _flags & CompilationForced; }
  void SetCompilationForcedMode(bool forced) { SetFlag(CompilationForced, forced); }
  bool SurviveDrawInfoClear() const { return _flags & SurvivesClear; }

  // Also those of derived classes.
  bool HasFlag(uint16_t flag) const { return _flags & flag; }
  void SetFlag(uint16_t flag, bool on) {
    _flags = static_cast<uint16_t>(on ? _flags | flag : _flags & ~flag);
  }

 protected:
  vDrawableData(const vDrawableData&) = default;
  vDrawableData& operator=(const vDrawableData&) = default;
  virtual ~vDrawableData() = default;

  uint16_t _flags;
};

// Of reps that are painted in an order of their own.
class QOR_EXPORT vPriorityDrawableData : public vDrawableData {
 public:
  static constexpr unsigned kPriorityFlagsCount = 4;

  vPriorityDrawableData(bool compilable, bool survivesClear)
      : vDrawableData((compilable ? Compilable : 0) | (survivesClear ? SurvivesClear : 0)) {}

  uint16_t GetRepPriority() const { return _priority; }
  void SetRepPriority(uint16_t priority) { _priority = priority; }
  // Whether the priority of the rep's attributes also holds for primitives of no particular type.
  bool GetGASPrioUsageForNoneType() const { return HasFlag(GASPriorityForNoneType); }
  void SetGASPrioUsageForNoneType(bool on) { SetFlag(GASPriorityForNoneType, on); }

 private:
  static constexpr uint16_t GASPriorityForNoneType = 1 << kDefaultFlagsCount;

  uint16_t _priority = 0;
};

class QOR_EXPORT QOR3DCustomRepDrawableData final : public vPriorityDrawableData {
 public:
  // Whether all primitives of the rep can be compiled. The drawable finds out, and the rep keeps it right.
  enum SupportFlag : uint16_t { Unsupported = 1 << 4, NotEvaluated = 1 << 5 };

  QOR3DCustomRepDrawableData() : vPriorityDrawableData(true, true) { SetFlag(NotEvaluated, true); }

  void SetSupported(bool supported) {
    SetFlag(Unsupported, !supported);
    SetFlag(NotEvaluated, false);
  }

  // The rep keeps it. Null for a rep that has no place for draw information, or data of another kind there.
  static QOR3DCustomRepDrawableData* Retrieve(const QORRep& rep);
  static QOR3DCustomRepDrawableData* RetrieveOrCreate(const QORRep& rep);
};
