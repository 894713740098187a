/*
 * Serves the looks and segments of line types from one copy in memory, backed by a settings
 * repository. The free functions check the line type's number and turn to the single LineTypes
 * object, which starts from the tables of a new display context and lays the stored arrays over
 * them. A setter writes the repository first and changes the copy only when that succeeded; an
 * update notice, a rollback or an initialization reads everything again. Looks are atomics that
 * are read without the lock, while segments and all changes go through the mutex.
 */
#include "settings/QORLinetypeRepository.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <mutex>
#include <string>

#include "System/QORCallbackManager.h"
#include "System/QORSettingRepository.h"
#include "settings/QORCurrentDisplayContext.h"
#include "settings/QORSettingCache.h"
#include "settings/QORThicknessRepository.h"

namespace {

constexpr int Count = QORVizDisplayContext::Count;
constexpr unsigned MaxSegments = QORVizDisplayContext::MaxSegments;
constexpr int FirstUserLineType = 9;
constexpr const char* lockKey = "Linetype";

bool IsLineType(int n) {
  return n >= 1 && n <= Count;
}

// Keeps the repository's arrays: what a line type looks like is asked for by all drawing threads, its
// segments are not.
class LineTypes : public QORSettingCache<LineTypes> {
 public:
  // Four parts of 16 bits make 8 bytes without padding, a size that common 64-bit platforms can
  // load and store in one step. The last part only fills up that size and stays 0.
  struct Look {
    uint16_t pattern, ratio, type, unused;
  };

  QORSettingRepository& GetRepository() const { return _repository; }

  Look GetLook(int lineType) const {
    // Line type n is at index n - 1. A number out of range, such as 0, takes index 0 and so looks
    // like line type 1. Relaxed order is enough: a look is one value, and nothing else has to
    // become visible with it.
    return _looks[IsLineType(lineType) ? lineType - 1 : 0].load(std::memory_order_relaxed);
  }
  // The line type must be valid, for the index is not checked here, and the caller provides room
  // for MaxSegments lengths.
  unsigned GetSegments(int lineType, float* segments) {
    const std::lock_guard lock(_mutex);
    const unsigned count = _segments.counts[lineType - 1];
    std::copy_n(_segments.lengths[lineType - 1], count, segments);
    return count;
  }

  void SetLook(int lineType, Look look) {
    const std::lock_guard lock(_mutex);
    // The repository keeps one array per part, covering all line types. So the whole array is
    // written, with the new value at its index and the others taken from the copy.
    const auto write = [&](const char* key, uint16_t Look::*part) {
      uint32_t values[Count];
      for (int i = 0; i < Count; ++i) values[i] = (i == lineType - 1 ? look : _looks[i].load()).*part;
      return _repository.WriteSetting(key, values, Count) > 0;
    };
    if (write("Pattern", &Look::pattern) && write("Ratio", &Look::ratio) && write("Type", &Look::type))
      _looks[lineType - 1] = look;
  }
  void SetSegments(int lineType, unsigned count, const float* segments) {
    const std::lock_guard lock(_mutex);
    Segments changed = _segments;
    // With a limit of 20, a count of 25 becomes 20 and the caller's last 5 lengths are not read.
    // Lengths beyond a smaller new count keep their old values, which readers pass over because
    // they go by the count.
    changed.counts[lineType - 1] = std::min(count, MaxSegments);
    std::copy_n(segments, changed.counts[lineType - 1], changed.lengths[lineType - 1]);
    // The lengths are stored as one flat array with MaxSegments places per line type: with 20
    // places, those of line type 3 start at index 40.
    if (_repository.WriteSetting("NbSeg", changed.counts, Count) > 0 &&
        _repository.WriteSetting("DefSeg", changed.lengths[0], Count * MaxSegments) > 0)
      _segments = changed;
  }

  // The built-in line types are those of a new display context.
  void Read() {
    const QORVizDisplayContext builtIn;
    const std::lock_guard lock(_mutex);
    uint32_t patterns[Count], ratios[Count], types[Count];
    uint16_t visibilities[Count];
    builtIn.GetLineTypeTable(patterns, ratios, types, visibilities);
    // The arrays hold the built-in values by now, and keep them when the repository has no array
    // of the expected length.
    ReadArray("Pattern", patterns);
    ReadArray("Ratio", ratios);
    ReadArray("Type", types);
    for (int i = 0; i < Count; ++i) {
      _looks[i] = {static_cast<uint16_t>(patterns[i]), static_cast<uint16_t>(ratios[i]),
                   static_cast<uint16_t>(types[i]), 0};
    }

    for (int i = 0; i < Count; ++i) {
      auto& [counts, lengths] = _segments;
      float* segments;
      builtIn.GetLinetypeSegments(i + 1, counts[i], segments);
      // Zeroes the whole row first, so that nothing from an earlier read remains behind the
      // built-in lengths.
      std::fill_n(lengths[i], MaxSegments, 0.f);
      std::copy_n(segments, counts[i], lengths[i]);
      std::free(segments);
    }
    ReadArray("NbSeg", _segments.counts);
    // A stored count may exceed a row. It is cut here because GetSegments copies that many lengths
    // into a buffer of MaxSegments.
    for (unsigned& count : _segments.counts) count = std::min(count, MaxSegments);
    if (_repository.IsPresent("DefSeg", "float") == Count * MaxSegments)
      _repository.ReadSetting("DefSeg", _segments.lengths[0], Count * MaxSegments);
  }

 private:
  friend QORSettingCache<LineTypes>;
  LineTypes() {
    // Every key is covered by the one lock "Linetype"; the lock's own key gets an empty name, so
    // that it does not cover itself.
    _repository.SetCoveringLocks(
        [](std::string_view key) { return std::string(key == lockKey ? "" : lockKey); });
    // Subscribes before the first read, so that no update can pass unnoticed between the two.
    AddCallback(this, &_repository, QORSysSettingRepository::QORSysSettingRepository_Updated(),
                &LineTypes::OnRepositoryUpdated);
    Read();
  }
  void OnRepositoryUpdated(const char*, void*, QORNotification*, void*, int) { Read(); }

  // An array of another length is none of ours.
  void ReadArray(const char* key, uint32_t* values) const {
    if (_repository.IsPresent(key, "int") == Count) _repository.ReadSetting(key, values, Count);
  }

  QORSettingRepository& _repository = *QORSettingRepository::GetRepository("LinetypeRepository");
  std::mutex _mutex;
  std::atomic<Look> _looks[Count];
  struct Segments {
    unsigned counts[Count];
    float lengths[Count][MaxSegments];
  } _segments;
};

}  // namespace

void QORGetLinetype(int lineType, unsigned short* pattern, unsigned short* ratio, unsigned short* type,
                    QORVizDisplayContext* context) {
  if (context) return context->GetLinetype(lineType, *pattern, *ratio, *type);
  const LineTypes::Look look = LineTypes::Get().GetLook(lineType);
  *pattern = look.pattern;
  *ratio = look.ratio;
  *type = look.type;
}

void QORSetLinetype(int lineType, unsigned short pattern, unsigned short ratio, unsigned short type) {
  // Line types 1 to 8 cannot be redefined: a call for 8 returns without effect, 9 is the first
  // that goes through.
  if (lineType < FirstUserLineType || !IsLineType(lineType)) return;
  LineTypes::Get().SetLook(lineType, {pattern, ratio, type, 0});
}

float* QORGetLinetypeSegments(int lineType, unsigned* count) {
  float* segments = nullptr;
  *count = 0;
  // The current viewer's context has precedence and gets the number unchecked. Without one, a
  // number out of range yields null and a count of 0.
  if (const QORVizDisplayContext* const context = QORGetCurrentDisplayContext()) {
    context->GetLinetypeSegments(lineType, *count, segments);
  } else if (IsLineType(lineType)) {
    float found[MaxSegments];
    *count = LineTypes::Get().GetSegments(lineType, found);
    // Comes from malloc because the caller releases it with free. If the allocation fails, the
    // count goes back to 0 to agree with the null result.
    if (*count) segments = static_cast<float*>(std::malloc(*count * sizeof(float)));
    if (segments)
      std::copy_n(found, *count, segments);
    else
      *count = 0;
  }
  return segments;
}

void QORSetLinetypeSegments(int lineType, unsigned count, const float* segments) {
  if (lineType < FirstUserLineType || !IsLineType(lineType)) return;
  // Null removes the segments: the count becomes 0 and the pointer is not read.
  LineTypes::Get().SetSegments(lineType, segments ? count : 0, segments);
}

void QORFillDisplayContext(QORVizDisplayContext& context) {
  constexpr int settableThicknesses = 55;
  uint16_t pixels[settableThicknesses], visible[settableThicknesses];
  float millimetres[settableThicknesses];
  for (int i = 0; i < settableThicknesses; ++i) {
    // Clamps before narrowing: 70000 pixels become 65535, where the cast alone would leave 4464.
    pixels[i] = static_cast<uint16_t>(std::clamp(QORGetPixelThickness(i + 1, 0), 0, 0xFFFF));
    millimetres[i] = QORGetMMThickness(i + 1, 0);
    // The settings say nothing of visibility, so the context's own values are read and handed back
    // unchanged with the table.
    visible[i] = context.GetThicknessVisibility(i + 1);
  }
  context.SetThicknessTable(pixels, millimetres, visible);

  LineTypes& lineTypes = LineTypes::Get();
  for (int lineType = 1; lineType <= Count; ++lineType) {
    const LineTypes::Look look = lineTypes.GetLook(lineType);
    context.SetLinetype(lineType, look.pattern, look.ratio, look.type);
    float segments[MaxSegments];
    const unsigned count = lineTypes.GetSegments(lineType, segments);
    context.SetLinetypeSegments(lineType, count, segments);
  }
}

void QORInitializeLinetypeRepository(int mode) {
  LineTypes& lineTypes = LineTypes::Get();
  // The reset has to come before the read, or the copy would still show the old values. Other
  // modes only read again.
  if (mode == 2) lineTypes.GetRepository().ResetToAdminValues();
  lineTypes.Read();
}

QORSettingRepository* QORGetLinetypeRepository() {
  return &LineTypes::Get().GetRepository();
}

void QORCommitLinetypeRepository() {
  QORGetLinetypeRepository()->Commit();
}

void QORSaveLinetypeRepository() {
  QORGetLinetypeRepository()->SaveRepository();
}

void QORRollbackLinetypeRepository() {
  QORGetLinetypeRepository()->Rollback();
  // Brings the copy back in line with the repository before returning.
  LineTypes::Get().Read();
}

char QORGetLockLinetype() {
  // The answer when GetLock does not set another.
  char lock = 'V';
  QORGetLinetypeRepository()->GetLock(lockKey, lock);
  return lock;
}

int32_t QORSetLockLinetype(int lock) {
  QORSettingRepository& repository = *QORGetLinetypeRepository();
  return lock ? repository.Lock(lockKey) : repository.Unlock(lockKey);
}

void QORSetModifyLineFont() {
  // Only a mark: the value is 1 each time, and LineTypes keeps no copy of it.
  const unsigned modified = 1;
  QORGetLinetypeRepository()->WriteSetting("Font", &modified);
}
