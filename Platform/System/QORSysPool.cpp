#include "System/QORSysPool.h"

#include <new>
#include <string>

struct QORSysPool {
  uint32_t flags;
  std::string name;  // for whoever looks at it in a debugger
};

QORSysPool* QORSysCreatePool(uint32_t flags, size_t, const char* name) {
  return new (std::nothrow) QORSysPool{flags, name ? name : ""};
}
