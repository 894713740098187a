#pragma once

#include "filters/l_QORVisFilter.h"

// Base of the letters that only carry a cut to the renders. A visitor sees all that is below them.
class QOR_EXPORT l_QORVisCarrierFilter : public l_QORVisFilter {
 public:
  using l_QORVisFilter::IsFiltered;
  int IsFiltered(QORRep&, QORRender&) override { return 0; }
  HRESULT IsFiltered(IVisSGNode&, VisSGVisitor&, int& filtered) override { return Keep(filtered); }
  HRESULT IsSGPointFiltered(_VisDataType, const void*, VisSGVisitor&, int& filtered) override {
    return Keep(filtered);
  }
  HRESULT IsSGLineFiltered(_VisDataType, const void*, const void*, VisSGVisitor&, int& filtered) override {
    return Keep(filtered);
  }
  HRESULT IsSGTriangleFiltered(_VisDataType, const void*, const void*, const void*, VisSGVisitor&,
                               int& filtered) override {
    return Keep(filtered);
  }

 private:
  static HRESULT Keep(int& filtered) {
    filtered = 0;
    return S_OK;
  }
};
