#pragma once

#include <memory>
#include <vector>

#include "System/QORSysTypes.h"
#include "System/QORUnicodeString.h"

class QORStreamer;

// Values that an application keeps with a scene, in a list for each of eight types. A value is found by its
// index among those of its type.
class QOR_EXPORT QORSGData {
 public:
  void Clean() { *this = QORSGData(); }
  bool IsEmpty() const;
  void Stream(QORStreamer& streamer) const;
  void UnStream(QORStreamer& streamer);

// Get and Set fail for an index that doesn't exist.
#define QORSGDataValues(Type, Name)                      \
  HRESULT Add##Name(Type value, unsigned* index) {       \
    return Add(_##Name##s, value, index);                \
  }                                                      \
  HRESULT Get##Name(unsigned index, Type& value) const { \
    return Get(_##Name##s, index, value);                \
  }                                                      \
  HRESULT Set##Name(unsigned index, Type value) {        \
    return Set(_##Name##s, index, value);                \
  }                                                      \
  HRESULT GetNb##Name(unsigned& count) const {           \
    count = Count(_##Name##s);                           \
    return S_OK;                                         \
  }                                                      \
                                                         \
 private:                                                \
  Values<Type> _##Name##s;                               \
                                                         \
 public:                                                 \
  static_assert(true)

 private:
  // Most objects hold values of few types.
  template <class T>
  using Values = std::unique_ptr<std::vector<T>>;

  // In the order of the bits that tell what a stream holds.
  template <class Self, class F>
  static void ForEachList(Self& self, F f);
  template <class T>
  static unsigned Count(const Values<T>& values) {
    return values ? static_cast<unsigned>(values->size()) : 0;
  }
  template <class T>
  static HRESULT Add(Values<T>& values, const T& value, unsigned* index) {
    if (!values) values = std::make_unique<std::vector<T>>();
    values->push_back(value);
    if (index) *index = Count(values) - 1;
    return S_OK;
  }
  template <class T>
  static HRESULT Get(const Values<T>& values, unsigned index, T& value) {
    if (index >= Count(values)) return E_FAIL;
    value = (*values)[index];
    return S_OK;
  }
  template <class T>
  static HRESULT Set(Values<T>& values, unsigned index, const T& value) {
    if (index >= Count(values)) return E_FAIL;
    (*values)[index] = value;
    return S_OK;
  }

 public:
  QORSGDataValues(bool, Bool);
  QORSGDataValues(char, Char);
  QORSGDataValues(unsigned char, UChar);
  QORSGDataValues(int, Int);
  QORSGDataValues(unsigned, UInt);
  QORSGDataValues(float, Float);
  QORSGDataValues(double, Double);
  QORSGDataValues(QORUnicodeString, String);
};

#undef QORSGDataValues
