#pragma once

#include "System/QORUnicodeString.h"
#include "format/QORQMVSetting.h"

class QORILockBytes2;

// Where a tessellated-geometry file is: its name, a store, or a block of memory. Nothing is owned.
struct QORVizReadQMVSingleDescriptor {
  QORVizReadQMVSingleDescriptor() = default;
  // The text must outlive the descriptor.
  QORVizReadQMVSingleDescriptor(const QORUnicodeString& path) : fileName(path.CastToCharPtr()) {}
  QORVizReadQMVSingleDescriptor(const char* name) : fileName(name) {}
  QORVizReadQMVSingleDescriptor(const char* name, const char* bytes, int32_t size)
      : fileName(name), buffer(bytes), bufferSize(size) {}
  QORVizReadQMVSingleDescriptor(const char* bytes, int32_t size) : buffer(bytes), bufferSize(size) {}
  QORVizReadQMVSingleDescriptor(QORILockBytes2* store) : lockBytes(store) {}
  QORVizReadQMVSingleDescriptor(QORILockBytes2* store, const char* bytes, int32_t size)
      : lockBytes(store), buffer(bytes), bufferSize(size) {}

  const char* fileName = nullptr;
  QORILockBytes2* lockBytes = nullptr;
  const char* buffer = nullptr;
  int32_t bufferSize = 0;
  QORSettingQmv setting = 7;
};

// The same for several files, with an array for each field that is used.
struct QORVizReadQMVMultipleDescriptor {
  QORVizReadQMVMultipleDescriptor() = default;
  QORVizReadQMVMultipleDescriptor(const char* const* names) : fileNames(names) {}
  QORVizReadQMVMultipleDescriptor(const char* const* bytes, const int32_t* sizes)
      : buffers(bytes), bufferSizes(sizes) {}
  QORVizReadQMVMultipleDescriptor(const char* const* names, const char* const* bytes, const int32_t* sizes)
      : fileNames(names), buffers(bytes), bufferSizes(sizes) {}
  QORVizReadQMVMultipleDescriptor(QORILockBytes2* const* stores) : lockBytes(stores) {}
  QORVizReadQMVMultipleDescriptor(QORILockBytes2* const* stores, const char* const* bytes,
                                  const int32_t* sizes)
      : lockBytes(stores), buffers(bytes), bufferSizes(sizes) {}

  // A name comes before a store. The setting is not passed on.
  QORVizReadQMVSingleDescriptor operator[](int index) const {
    QORVizReadQMVSingleDescriptor single;
    if (fileNames) {
      single.fileName = fileNames[index];
    } else if (lockBytes) {
      single.lockBytes = lockBytes[index];
    }
    if (buffers) {
      single.buffer = buffers[index];
      single.bufferSize = bufferSizes[index];
    }
    return single;
  }

  const char* const* fileNames = nullptr;
  QORILockBytes2* const* lockBytes = nullptr;
  const char* const* buffers = nullptr;
  const int32_t* bufferSizes = nullptr;
  QORSettingQmv setting = 7;
};
