#pragma once

#include <vector>

#include "Math/QORMathPoint.h"
#include "culling/VisSGCullingResultsService.h"

class PartRep;

// What the last frame of a support saw: of the parts in sight, as many as memory has room for, the largest
// first.
class View : public VisSGCullingResultsService {
 public:
  explicit View(size_t maxCount) : _maxCount(maxCount) {}

  void BeginFrame(const QORMathPointf& eye);
  void See(PartRep& part);
  void EndFrame();
  // How many of the parts that matter were drawn, from 0 to 1.
  double GetLoadedShare() const;

  HRESULT GetCullingResults(const std::vector<CullingResult>*& results) override {
    results = &_results;
    return S_OK;
  }
  bool IsModified() override { return _isModified; }
  void SetModified(bool modified) override { _isModified = modified; }

 private:
  const size_t _maxCount;
  QORMathPointf _eye;
  std::vector<CullingResult> _results;
  bool _isModified = false;
};
