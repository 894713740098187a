#pragma once

#include <memory>
#include <vector>

#include "System/QORSysTypes.h"

// What a user left behind under one name: objects, choices, presets. Unlike settings, preferences have no
// administrator and no commit, and their types are told apart exactly.
// T is int, unsigned int, float, double, char, QORString or QORUnicodeString, and its name the type's text.
class QOR_EXPORT QORSysPreferenceRepository {
 public:
  // There is one object a name, for the life of the process. Null for a name that can't name a file.
  static QORSysPreferenceRepository* GetPreferenceRepository(const char* name);
  QORSysPreferenceRepository(const QORSysPreferenceRepository&) = delete;
  QORSysPreferenceRepository& operator=(const QORSysPreferenceRepository&) = delete;
  ~QORSysPreferenceRepository();

  // Non-zero when the key holds values of exactly this type.
  int IsPresent(const char* key, const char* type) const;
  // Reads up to `count` values and answers how many; the others stay as they are.
  template <class T>
  int ReadPreference(const char* key, T* values, int count = 1) const;
  // Replaces the key's values and answers their number, or -1. Keys have at most 1,023 characters.
  template <class T>
  int WritePreference(const char* key, const T* values, int count = 1);
  HRESULT DelPreference(const char* key);

  // Walks the keys in order, from the start when `first` is set: negative after the last one. The buffers
  // take 1,024 characters. Keys may be deleted during the walk.
  int NextAttribute(char* key, char* type, int& count, int first);

  HRESULT SaveRepository(const char* = nullptr);

  // For a change of what other processes change too, such as a list: while it lives they wait. It starts from
  // what they have saved, and saves at its end. One at a time in a thread.
  class Exclusive {
   public:
    explicit Exclusive(QORSysPreferenceRepository& repository);
    Exclusive(const Exclusive&) = delete;
    Exclusive& operator=(const Exclusive&) = delete;
    ~Exclusive();

   private:
    QORSysPreferenceRepository& _repository;
  };

 private:
  friend void QORSetSettingRoot(const char* directory, const char* administrator);
  struct Data;

  explicit QORSysPreferenceRepository(const char* name);
  static std::vector<QORSysPreferenceRepository*> GetAll();
  void Reload();

  const std::unique_ptr<Data> _data;
};
