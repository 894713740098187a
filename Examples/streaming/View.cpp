/*
 * Gathers the parts that a frame sees and keeps those with the highest scores. Each frame needs
 * BeginFrame, then the calls of See, then EndFrame, before the results are read.
 */
#include "View.h"

#include <algorithm>
#include <functional>

#include "PartRep.h"

void View::BeginFrame(const QORMathPointf& eye) {
  _eye = eye;
  _results.clear();
}

void View::See(PartRep& part) {
  const QOR3DBoundingSphere& sphere = part.GetBoundingElement();
  const float radius = sphere.GetRadius();
  QORRepWeakRef* const weakRef = part.GetRepWeakRef();
  // A radius of 1 at a distance of 10 scores 0.1; within the sphere the score stays at 1.
  _results.emplace_back(weakRef, radius / std::max(sphere.GetCenter().DistanceTo(_eye), radius));
  weakRef->Release();
}

void View::EndFrame() {
  _isModified = true;
  if (_results.size() <= _maxCount) return;
  const auto end = _results.begin() + static_cast<std::ptrdiff_t>(_maxCount);
  std::ranges::nth_element(_results, end, std::greater<>(), &CullingResult::GetScore);
  _results.erase(end, _results.end());
}

double View::GetLoadedShare() const {
  const auto loaded = std::ranges::count_if(_results, [](const CullingResult& result) {
    return result.GetRepWeakRef()->GiveRep()->GetChildren()->Size() != 0;
  });
  return _results.empty() ? 1 : static_cast<double>(loaded) / static_cast<double>(_results.size());
}
