/*
 * Answers how wide a thickness is, in pixels and in millimetres, from two arrays of atomics that
 * mirror the repository. Getters read the arrays without locking, while setters and rereads take
 * turns under one mutex. A setter writes the repository first and the array after it. A reset or
 * rollback changes only the repository, so a Read has to follow it. If the caller asks for the
 * current viewer and there is one, its display context answers instead.
 */
#include "settings/QORThicknessRepository.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <string>

#include "System/QORCallbackManager.h"
#include "System/QORSettingRepository.h"
#include "graph/QORGraphicAttributeSet.h"
#include "settings/QORCurrentDisplayContext.h"
#include "settings/QORSettingCache.h"

namespace {

constexpr int Count = QORVizDisplayContext::Count;
constexpr int SettableCount = QORGraphicAttributeSet::LastThickness;
constexpr int FixedCount = Count - SettableCount;
constexpr const char* lockKey = "Pixel";

// Keeps the repository's arrays for all drawing threads.
class Thicknesses : public QORSettingCache<Thicknesses> {
 public:
  QORSettingRepository& GetRepository() const { return _repository; }

  int GetPixels(int thickness) const { return _pixels[Index(thickness)].load(std::memory_order_relaxed); }
  float GetMillimetres(int thickness) const {
    return _millimetres[Index(thickness)].load(std::memory_order_relaxed);
  }
  void SetPixels(int thickness, int pixels) { Set("Pixel", _pixels, thickness, pixels); }
  void SetMillimetres(int thickness, float millimetres) { Set("MM", _millimetres, thickness, millimetres); }

  // The built-in widths are those of a new display context, but for the first, which look like the fixed
  // ones.
  void Read() {
    const QORVizDisplayContext builtIn;
    const std::lock_guard lock(_mutex);
    int pixels[Count];
    float millimetres[Count];
    for (int i = 0; i < Count; ++i) {
      // With 55 settable thicknesses and 63 in all, i from 0 to 7 takes the built-in widths of 56
      // to 63, and i = 8 goes on with that of thickness 9.
      const int thickness = (i < FixedCount ? i + SettableCount : i) + 1;
      pixels[i] = builtIn.GetThicknessInPixel(thickness);
      millimetres[i] = builtIn.GetThicknessInMM(thickness);
    }
    // The built-in widths stay for whatever the repository does not fill in. Only the settable
    // part is read, so stored data cannot change the fixed widths.
    _repository.ReadSetting("Pixel", pixels, SettableCount);
    _repository.ReadSetting("MM", millimetres, SettableCount);
    std::copy_n(pixels, Count, _pixels);
    std::copy_n(millimetres, Count, _millimetres);
  }

 private:
  friend QORSettingCache<Thicknesses>;
  Thicknesses() {
    // "MM" names lockKey as its covering lock, so locking "Pixel" holds for the millimetres too.
    _repository.SetCoveringLocks(
        [](std::string_view key) { return std::string(key == lockKey ? "" : lockKey); });
    AddCallback(this, &_repository, QORSysSettingRepository::QORSysSettingRepository_Updated(),
                &Thicknesses::OnRepositoryUpdated);
    Read();
  }
  void OnRepositoryUpdated(const char*, void*, QORNotification*, void*, int) { Read(); }

  // Maps any int into the arrays: 1 gives 0 and 63 gives 62, while 0, -5 and 64 give 55, the slot
  // of thickness 56.
  static int Index(int thickness) {
    // The first fixed one looks like all that are none.
    return thickness >= 1 && thickness <= Count ? thickness - 1 : SettableCount;
  }
  template <class T>
  void Set(const char* key, std::atomic<T>* values, int thickness, T value) {
    if (thickness < 1 || thickness > SettableCount) return;
    const std::lock_guard lock(_mutex);
    // A key holds the whole array, so changing one width means writing all of them. The mutex
    // keeps two setters from writing back each other's old values.
    T all[SettableCount];
    std::copy_n(values, SettableCount, all);
    all[thickness - 1] = value;
    // The array follows only a write that succeeded, so it does not show a width the repository
    // refused.
    if (_repository.WriteSetting(key, all, SettableCount) > 0) values[thickness - 1] = value;
  }

  QORSettingRepository& _repository = *QORSettingRepository::GetRepository("ThicknessRepository");
  std::mutex _mutex;
  std::atomic<int> _pixels[Count];
  std::atomic<float> _millimetres[Count];
};

}  // namespace

int QORGetPixelThickness(int thickness, int ofCurrentViewer) {
  const QORVizDisplayContext* const context = ofCurrentViewer ? QORGetCurrentDisplayContext() : nullptr;
  return context ? context->GetThicknessInPixel(thickness) : Thicknesses::Get().GetPixels(thickness);
}

float QORGetMMThickness(int thickness, int ofCurrentViewer) {
  const QORVizDisplayContext* const context = ofCurrentViewer ? QORGetCurrentDisplayContext() : nullptr;
  return context ? context->GetThicknessInMM(thickness) : Thicknesses::Get().GetMillimetres(thickness);
}

void QORSetPixelThickness(int thickness, int pixels) {
  Thicknesses::Get().SetPixels(thickness, pixels);
}

void QORSetMMThickness(int thickness, float millimetres) {
  Thicknesses::Get().SetMillimetres(thickness, millimetres);
}

void QORInitializeThicknessRepository(int mode) {
  Thicknesses& thicknesses = Thicknesses::Get();
  // The reset has to come before Read, which then picks up the administrator's values.
  if (mode == 2) thicknesses.GetRepository().ResetToAdminValues();
  thicknesses.Read();
}

QORSettingRepository* QORGetThicknessRepository() {
  return &Thicknesses::Get().GetRepository();
}

void QORCommitThicknessRepository() {
  QORGetThicknessRepository()->Commit();
}

void QORSaveThicknessRepository() {
  QORGetThicknessRepository()->SaveRepository();
}

void QORRollbackThicknessRepository() {
  QORGetThicknessRepository()->Rollback();
  Thicknesses::Get().Read();
}

char QORGetLockThickness() {
  // 'V' is the answer if GetLock leaves the variable alone.
  char lock = 'V';
  QORGetThicknessRepository()->GetLock(lockKey, lock);
  return lock;
}

int32_t QORSetLockThickness(int lock) {
  QORSettingRepository& repository = *QORGetThicknessRepository();
  return lock ? repository.Lock(lockKey) : repository.Unlock(lockKey);
}
