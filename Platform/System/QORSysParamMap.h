#pragma once

#include "System/QORExport.h"

// Maps an attribute of a setting controller to the key under which the repository stores it.
// The maps of one controller form a chain, in the order of their construction.
class QOR_EXPORT QORSysParamMap {
 public:
  // `names` are the attribute, the key and a null pointer; they must outlive the map.
  QORSysParamMap(QORSysParamMap** chain, const char* const* names);
  QORSysParamMap(const QORSysParamMap&) = delete;
  QORSysParamMap& operator=(const QORSysParamMap&) = delete;

  const char* GetAttribute() const { return _names[0]; }
  const char* GetKey() const { return _names[1]; }
  const QORSysParamMap* GetNext() const { return _next; }

  // The key of an attribute; a name that is not in the chain is taken for a key.
  static const char* FindKey(const QORSysParamMap* chain, const char* attribute);

 private:
  const char* const* _names;
  QORSysParamMap* _next = nullptr;
};
