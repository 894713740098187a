#pragma once

#include <mutex>
#include <unordered_map>
#include <utility>

#include "System/QORUnicodeString.h"
#include "composites/QORSGCompositeHost.h"

// Named counters of a context, and a clock. What loads large data keeps its indicators here.
class QOR_EXPORT QORSGProfiler : public QORSGComposite {
 public:
  using Stats = std::vector<std::pair<QORUnicodeString, float>>;

  static constexpr QORTraitRawInfo Trait() {
    return {"5F5D27E1-5BD0-4342-988E-EC16A9691072", QORTraitRawInfo::Manager};
  }

  virtual bool DoesStatExist(const QORUnicodeString& name) const = 0;
  // Getting and decrementing fail for an unknown name; the others make it.
  virtual HRESULT GetStatValue(const QORUnicodeString& name, float& value) const = 0;
  virtual HRESULT SetStatValue(const QORUnicodeString& name, float value) = 0;
  virtual HRESULT IncrementStatValue(const QORUnicodeString& name) = 0;
  virtual HRESULT DecrementStatValue(const QORUnicodeString& name) = 0;
  // Appends them.
  virtual HRESULT GetAllStats(Stats& stats) const = 0;
  // Milliseconds from a point that stays the same while the process runs.
  virtual double GetTimeStamp() = 0;
};

class QOR_EXPORT QORSGProfilerDefaultImpl : public QORSGCompositeHost1<QORSGProfiler, QORSGComposite> {
 public:
  bool DoesStatExist(const QORUnicodeString& name) const override;
  HRESULT GetStatValue(const QORUnicodeString& name, float& value) const override;
  HRESULT SetStatValue(const QORUnicodeString& name, float value) override;
  HRESULT IncrementStatValue(const QORUnicodeString& name) override;
  HRESULT DecrementStatValue(const QORUnicodeString& name) override;
  HRESULT GetAllStats(Stats& stats) const override;
  double GetTimeStamp() override;

 private:
  mutable std::mutex _mutex;
  std::unordered_map<QORUnicodeString, float> _stats;
};
