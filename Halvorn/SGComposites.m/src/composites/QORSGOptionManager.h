#pragma once

#include <mutex>
#include <unordered_map>
#include <utility>

#include "System/QORUnicodeString.h"
#include "composites/QORSGCompositeHost.h"

// Numeric options of the machinery that loads and draws large data, with their defaults.
// clang-format off
#define QORSGStaticOptions(Option)                \
  Option(LDH_BV_QUERY, 1)                         \
  Option(LDHBlueBoxOpacity, 0)                    \
  Option(LDHBlueBoxAsRep, 0)                      \
  Option(LDHBlueBoxColorRed, 0)                   \
  Option(LDHBlueBoxColorGreen, 0.1f)              \
  Option(LDHBlueBoxColorBlue, 0.6f)               \
  Option(LDH_QMVMT, 0)                            \
  Option(LDH_ASYNC_OPEN, 1)                       \
  Option(LDH_ONE_VIEWER, 0)                       \
  Option(LDH_UNLOAD_QMV, 1)                       \
  Option(LDH_TARGET_FPS, 15)                      \
  Option(LDH_MIN_MEM_UNLOAD, 0)                   \
  Option(LDH_MAX_MEM_LOAD, 95)                    \
  Option(LDH_BV_QUERY_MAXSIZE, 100000)            \
  Option(LDH_DL_QUERY_MINSIZE, 20)                \
  Option(LDH_DL_QUERY_MAXSIZE, 20)                \
  Option(LDH_LOADJOB_MAXSIZE, 20)                 \
  Option(LDH_UNLOADJOB_MAXSIZE, 1000)             \
  Option(LDH_IOJOB_MAXSIZE, 1000)                 \
  Option(LDH_NB_IOTHREADS, 8)                     \
  Option(LDH_FACTOR_NBJOBS, 0.2f)                 \
  Option(LDH_FACTOR_NBJOBS_POSITIVE, 0)           \
  Option(LDH_FACTOR_NBJOBS_NEGATIVE, 0)           \
  Option(LDH_MAXFRAMETIMEDEVIATION_POSITIVE, 0)   \
  Option(LDH_MAXFRAMETIMEDEVIATION_NEGATIVE, 0)   \
  Option(LDH_FRAMETIME_COUNTFORAVERAGE, 0)        \
  Option(LDH_FRAMETIME_DEV, 0.05f)                \
  Option(LDH_ANIM_DRAW, 1)                        \
  Option(LDH_ANIM_WORK, 8)                        \
  Option(LDH_IDLE_MODE, 1)                        \
  Option(LDH_TBB_ParallelLoad, 0)                 \
  Option(LDH_LOADINDICATOR, 0)                    \
  Option(LDH_MIPMIP, 0)                           \
  Option(LDH_MEASURES, 0)                         \
  Option(LDH_ALL_VISIBLE, 0)                      \
  Option(LDH_ENDAFTER, -1)                        \
  Option(LDH_NO_HEADERBOX, 0)                     \
  Option(LDH_DUMP_TEXT_DICT, 0)                   \
  Option(LDH_DUMP_JOB_SIZES, 0)                   \
  Option(LDH_PROGRESSIVE_DOWNLOAD, 1)             \
  Option(LDH_LATE_DL, 0)
// clang-format on

#define QOROptionName(Name, Default) Name,
enum QORSGStaticOptionEnum : int32_t { QORSGStaticOptions(QOROptionName) QORSGStaticOptionCount };
#undef QOROptionName

// The options of a context. What a manager doesn't hold itself it asks of the one of context 0, which falls
// back on the defaults; the environment variable of an option's name overrides its default.
class QOR_EXPORT QORSGOptionManager : public QORSGComposite {
 public:
  using Options = std::vector<std::pair<QORUnicodeString, float>>;

  static constexpr QORTraitRawInfo Trait() {
    return {"34BD68C3-3661-4C7F-A12B-3C9ACDAE378B", QORTraitRawInfo::Manager};
  }

  // Whether this manager holds the option itself.
  virtual bool DoesOptionExist(const QORUnicodeString& name) const = 0;
  virtual bool DoesOptionExist(QORSGStaticOptionEnum option) const = 0;
  // E_FAIL, and the value is left alone, when nobody knows the option.
  virtual HRESULT GetOptionValue(const QORUnicodeString& name, float& value) const = 0;
  virtual HRESULT GetOptionValue(QORSGStaticOptionEnum option, float& value) const = 0;
  virtual HRESULT SetOptionValue(const QORUnicodeString& name, float value) = 0;
  virtual HRESULT SetOptionValue(QORSGStaticOptionEnum option, float value) = 0;
  // Appends those that this manager holds itself.
  virtual HRESULT GetAllOptions(Options& options) const = 0;
  // With the name's ComputeHashKey, for who asks often and for managers that ask each other.
  virtual HRESULT _GetOptionValue(const QORUnicodeString& name, uint32_t hash, float& value) const = 0;
};

class QOR_EXPORT QORSGOptionManagerDefaultImpl
    : public QORSGCompositeHost1<QORSGOptionManager, QORSGComposite> {
 public:
  bool DoesOptionExist(const QORUnicodeString& name) const override;
  bool DoesOptionExist(QORSGStaticOptionEnum option) const override;
  HRESULT GetOptionValue(const QORUnicodeString& name, float& value) const override;
  HRESULT GetOptionValue(QORSGStaticOptionEnum option, float& value) const override;
  HRESULT SetOptionValue(const QORUnicodeString& name, float value) override;
  HRESULT SetOptionValue(QORSGStaticOptionEnum option, float value) override;
  HRESULT GetAllOptions(Options& options) const override;
  HRESULT _GetOptionValue(const QORUnicodeString& name, uint32_t hash, float& value) const override;

  // Make this manager hold all options, or those that the environment sets. Values it holds already stay.
  void InitWithDefaultLDHOptions();
  void InitWithEnvLDHOptions();

 private:
  // Both under the lock.
  const float* Find(const QORUnicodeString& name, uint32_t hash) const;
  // Answers where the value is kept; one that is there already stays.
  float& Add(const QORUnicodeString& name, float value);

  mutable std::mutex _mutex;
  std::unordered_multimap<uint32_t, std::pair<QORUnicodeString, float>> _options;  // by the hashes of names
};

// E_FAIL without a context, too.
QOR_EXPORT HRESULT GetSGOptionValueFromContext(QORSGContext* context, QORSGStaticOptionEnum option,
                                               float& value);
QOR_EXPORT HRESULT GetSGOptionValueFromDefaultContext(QORSGStaticOptionEnum option, float& value);
