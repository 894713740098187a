#include "settings/QORLinetypeRepository.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <mutex>

#include "System/QORCallbackManager.h"
#include "System/QORSettingRepository.h"
#include "settings/QORCurrentDisplayContext.h"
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
class LineTypes {
 public:
  struct Look {
    uint16_t pattern, ratio, type, unused;
  };

  static LineTypes& Get() {
    static auto& lineTypes = *new LineTypes;
    return lineTypes;
  }
  QORSettingRepository& GetRepository() const { return _repository; }

  Look GetLook(int lineType) const {
    return _looks[IsLineType(lineType) ? lineType - 1 : 0].load(std::memory_order_relaxed);
  }
  unsigned GetSegments(int lineType, float* segments) {
    const std::lock_guard lock(_mutex);
    const unsigned count = _segmentCounts[lineType - 1];
    std::copy_n(_segments[lineType - 1], count, segments);
    return count;
  }

  void SetLook(int lineType, Look look) {
    const std::lock_guard lock(_mutex);
    _looks[lineType - 1] = look;
    WriteLooks("Pattern", &Look::pattern);
    WriteLooks("Ratio", &Look::ratio);
    WriteLooks("Type", &Look::type);
  }
  void SetSegments(int lineType, unsigned count, const float* segments) {
    const std::lock_guard lock(_mutex);
    _segmentCounts[lineType - 1] = std::min(count, MaxSegments);
    std::copy_n(segments, _segmentCounts[lineType - 1], _segments[lineType - 1]);
    _repository.WriteSetting("NbSeg", _segmentCounts, Count);
    _repository.WriteSetting("DefSeg", _segments[0], Count * MaxSegments);
  }

  // The built-in line types are those of a new display context.
  void Read() {
    const QORVizDisplayContext builtIn;
    const std::lock_guard lock(_mutex);
    uint32_t patterns[Count], ratios[Count], types[Count];
    uint16_t visibilities[Count];
    builtIn.GetLineTypeTable(patterns, ratios, types, visibilities);
    ReadArray("Pattern", patterns);
    ReadArray("Ratio", ratios);
    ReadArray("Type", types);
    for (int i = 0; i < Count; ++i) {
      _looks[i] = {static_cast<uint16_t>(patterns[i]), static_cast<uint16_t>(ratios[i]),
                   static_cast<uint16_t>(types[i]), 0};
    }

    for (int i = 0; i < Count; ++i) {
      float* segments;
      builtIn.GetLinetypeSegments(i + 1, _segmentCounts[i], segments);
      std::fill_n(_segments[i], MaxSegments, 0.f);
      std::copy_n(segments, _segmentCounts[i], _segments[i]);
      std::free(segments);
    }
    ReadArray("NbSeg", _segmentCounts);
    for (unsigned& count : _segmentCounts) count = std::min(count, MaxSegments);
    if (_repository.IsPresent("DefSeg", "float") == Count * MaxSegments)
      _repository.ReadSetting("DefSeg", _segments[0], Count * MaxSegments);
  }

 private:
  LineTypes() {
    AddCallback(this, &_repository, QORSysSettingRepository::QORSysSettingRepository_Updated(),
                &LineTypes::OnRepositoryUpdated);
    Read();
  }
  void OnRepositoryUpdated(const char*, void*, QORNotification*, void*, int) { Read(); }

  // An array of another length is none of ours.
  void ReadArray(const char* key, uint32_t* values) const {
    if (_repository.IsPresent(key, "int") == Count) _repository.ReadSetting(key, values, Count);
  }
  void WriteLooks(const char* key, uint16_t Look::*part) {
    uint32_t values[Count];
    for (int i = 0; i < Count; ++i) values[i] = _looks[i].load().*part;
    _repository.WriteSetting(key, values, Count);
  }

  QORSettingRepository& _repository = *QORSettingRepository::GetRepository("LinetypeRepository");
  std::mutex _mutex;
  std::atomic<Look> _looks[Count];
  unsigned _segmentCounts[Count];
  float _segments[Count][MaxSegments];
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
  if (lineType < FirstUserLineType || !IsLineType(lineType)) return;
  LineTypes::Get().SetLook(lineType, {pattern, ratio, type, 0});
}

float* QORGetLinetypeSegments(int lineType, unsigned* count) {
  float* segments = nullptr;
  *count = 0;
  if (const QORVizDisplayContext* const context = QORGetCurrentDisplayContext()) {
    context->GetLinetypeSegments(lineType, *count, segments);
  } else if (IsLineType(lineType)) {
    float found[MaxSegments];
    *count = LineTypes::Get().GetSegments(lineType, found);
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
  LineTypes::Get().SetSegments(lineType, segments ? count : 0, segments);
}

void QORFillDisplayContext(QORVizDisplayContext& context) {
  constexpr int settableThicknesses = 55;
  uint16_t pixels[settableThicknesses], visible[settableThicknesses];
  float millimetres[settableThicknesses];
  for (int i = 0; i < settableThicknesses; ++i) {
    pixels[i] = static_cast<uint16_t>(std::clamp(QORGetPixelThickness(i + 1, 0), 0, 0xFFFF));
    millimetres[i] = QORGetMMThickness(i + 1, 0);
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
  LineTypes::Get().Read();
}

char QORGetLockLinetype() {
  char lock = 'V';
  QORGetLinetypeRepository()->GetLock(lockKey, lock);
  return lock;
}

int32_t QORSetLockLinetype(int lock) {
  QORSettingRepository& repository = *QORGetLinetypeRepository();
  return lock ? repository.Lock(lockKey) : repository.Unlock(lockKey);
}

void QORSetModifyLineFont() {
  const unsigned modified = 1;
  QORGetLinetypeRepository()->WriteSetting("Font", &modified);
}
