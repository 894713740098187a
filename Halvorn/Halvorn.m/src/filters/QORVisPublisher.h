#pragma once

#include <cstring>

#include "System/QORSysTypes.h"

// Receives the content of a filter as named values in nested sections, for a dump or an inspector.
class QOR_EXPORT QORVisPublisher {
 public:
  virtual ~QORVisPublisher() = default;

  // A failure refuses the section with all that is in it; it is then not ended.
  virtual HRESULT StartPublication(const char* className) = 0;
  virtual HRESULT EndPublication(const char* className) = 0;
  virtual HRESULT PublishByteArray(const char* name, const unsigned char* values, int count) = 0;
  virtual HRESULT PublishIntArray(const char* name, const int* values, int count) = 0;
  virtual HRESULT PublishInt(const char* name, int value) = 0;
  virtual HRESULT PublishPointer(const char* name, const void* pointer) = 0;

  // For filters: a section with what the function publishes. E_FAIL when it is refused.
  HRESULT PublishSection(const char* className, auto&& publishContent) {
    if (FAILED(StartPublication(className))) return E_FAIL;
    publishContent();
    EndPublication(className);
    return S_OK;
  }
  HRESULT PublishSection(const char* className) {
    return PublishSection(className, [] {});
  }

 protected:
  // Null and empty names equal nothing.
  static int IsEqual(const char* a, const char* b) { return a && b && *a && std::strcmp(a, b) == 0; }
};
