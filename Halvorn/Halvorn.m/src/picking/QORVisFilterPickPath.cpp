/*
 * Hands out the filter of a hit with a reference that the caller releases.
 */
#include "picking/QORVisFilterPickPath.h"

#include "filters/QORVisFilter.h"

void QORVisFilterPickPath::GetFilter(QORVisFilter*& filter) const {
  filter = _filter;
  if (filter) filter->AddRef();
}
