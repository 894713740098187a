#pragma once

#include "System/QORUnicodeString.h"
#include "stream/QORQMVSetting.h"

class QORILockBytes2;

// Where a tessellated-geometry file is read from: a name, a byte store or a block of memory that holds the
// whole file. Descriptors own nothing.
struct QORVizReadQMVSingleDescriptor {
  QORVizReadQMVSingleDescriptor() = default;
  // The path must outlive the descriptor.
  QORVizReadQMVSingleDescriptor(const QORUnicodeString& path) : fileName(path.ConvertToChar()) {}
  QORVizReadQMVSingleDescriptor(QORUnicodeString&&) = delete;
  QORVizReadQMVSingleDescriptor(const char* name) : fileName(name) {}
  QORVizReadQMVSingleDescriptor(const char* name, unsigned char* block, int32_t size)
      : fileName(name), buffer(block), bufferSize(size) {}
  QORVizReadQMVSingleDescriptor(unsigned char* block, int32_t size) : buffer(block), bufferSize(size) {}
  QORVizReadQMVSingleDescriptor(QORILockBytes2* store) : lockBytes(store) {}
  QORVizReadQMVSingleDescriptor(QORILockBytes2* store, unsigned char* block, int32_t size)
      : lockBytes(store), buffer(block), bufferSize(size) {}

  const char* fileName = nullptr;
  QORILockBytes2* lockBytes = nullptr;
  unsigned char* buffer = nullptr;
  int32_t bufferSize = 0;
  QORSettingQmv setting = 7;
};

// The same for several files that are read together; arrays that aren't used are null.
struct QORVizReadQMVMultipleDescriptor {
  QORVizReadQMVMultipleDescriptor() = default;
  QORVizReadQMVMultipleDescriptor(const char** names) : fileNames(names) {}
  QORVizReadQMVMultipleDescriptor(const char** names, unsigned char** blocks, int32_t* sizes)
      : fileNames(names), buffers(blocks), bufferSizes(sizes) {}
  QORVizReadQMVMultipleDescriptor(unsigned char** blocks, int32_t* sizes)
      : buffers(blocks), bufferSizes(sizes) {}
  QORVizReadQMVMultipleDescriptor(QORILockBytes2** stores) : lockBytes(stores) {}
  QORVizReadQMVMultipleDescriptor(QORILockBytes2** stores, unsigned char** blocks, int32_t* sizes)
      : lockBytes(stores), buffers(blocks), bufferSizes(sizes) {}

  // One of them, with the usual setting.
  QORVizReadQMVSingleDescriptor operator[](int index) const {
    QORVizReadQMVSingleDescriptor one;
    if (fileNames) {
      one.fileName = fileNames[index];
    } else if (lockBytes) {
      one.lockBytes = lockBytes[index];
    }
    if (buffers) {
      one.buffer = buffers[index];
      one.bufferSize = bufferSizes[index];
    }
    return one;
  }

  const char** fileNames = nullptr;
  QORILockBytes2** lockBytes = nullptr;
  unsigned char** buffers = nullptr;
  int32_t* bufferSizes = nullptr;
  QORSettingQmv setting = 7;
};
