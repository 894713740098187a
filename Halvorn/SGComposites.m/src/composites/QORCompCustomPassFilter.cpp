/*
 * Stores a copy of the caller's filters in place of the earlier ones.
 */
#include "composites/QORCompCustomPassFilter.h"

HRESULT QORCompCustomPassFilterImpl::SetFilters(const std::vector<CustomPassFilter>& filters) {
  _filters = filters;
  return S_OK;
}
