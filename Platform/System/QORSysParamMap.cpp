#include "System/QORSysParamMap.h"

#include <cstring>

QORSysParamMap::QORSysParamMap(QORSysParamMap** chain, const char* const* names) : _names(names) {
  while (*chain) chain = &(*chain)->_next;
  *chain = this;
}

const char* QORSysParamMap::FindKey(const QORSysParamMap* chain, const char* attribute) {
  for (; chain; chain = chain->_next) {
    if (std::strcmp(chain->GetAttribute(), attribute) == 0) return chain->GetKey();
  }
  return attribute;
}
