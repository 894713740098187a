#pragma once

#include <vector>

#include "Part.h"
#include "culling/VisSGCullingResultsService.h"

struct Eye {
  float position[3];
  float direction[3];  // of length 1
};

// What the support shows: of the parts in sight, as many as memory has room for, the largest first.
class View : public VisSGCullingResultsService {
 public:
  View(const std::vector<Part*>& parts, size_t maxCount);

  void LookFrom(const Eye& eye);
  // How many of the parts that matter are there, from 0 to 1.
  double GetLoadedShare() const;

  HRESULT GetCullingResults(const std::vector<CullingResult>*& results) override {
    results = &_results;
    return S_OK;
  }
  bool IsModified() override { return _isModified; }
  void SetModified(bool modified) override { _isModified = modified; }

 private:
  struct Sphere {
    float x, y, z, radius;
  };
  // The share of the view that it fills, or 0.
  static float GetScore(const Sphere& sphere, const Eye& eye);

  const std::vector<Part*>& _parts;
  const size_t _maxCount;
  std::vector<CullingResult> _results;
  std::vector<Sphere> _spheres;
  std::vector<float> _scores;  // of those in sight
  bool _isModified = false;
};
