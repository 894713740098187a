#include "View.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "geometry/QOR3DBoundingSphere.h"
#include "reps/QOR3DCustomRep.h"

View::View(const std::vector<Part*>& parts, size_t maxCount) : _parts(parts), _maxCount(maxCount) {
  for (Part* const part : parts) {
    QOR3DCustomRep* const rep = part->GetRep();
    QORRepWeakRef* const weakRef = rep->GetRepWeakRef();
    _results.emplace_back(weakRef, 0.0f);
    weakRef->Release();
    const QOR3DBoundingSphere& sphere = rep->GetBoundingElement();
    _spheres.push_back(
        {sphere.GetCenter().x, sphere.GetCenter().y, sphere.GetCenter().z, sphere.GetRadius()});
  }
}

float View::GetScore(const Sphere& sphere, const Eye& eye) {
  constexpr float Slope = 0.55f;  // of the cone of sight
  const float x = sphere.x - eye.position[0], y = sphere.y - eye.position[1], z = sphere.z - eye.position[2];
  const float depth = x * eye.direction[0] + y * eye.direction[1] + z * eye.direction[2];
  const float reach = std::max(depth, 0.0f) * Slope + 1.2f * sphere.radius;
  if (depth < -sphere.radius || x * x + y * y + z * z - depth * depth > reach * reach) return 0;
  return sphere.radius / std::max(depth, sphere.radius);
}

void View::LookFrom(const Eye& eye) {
  _scores.clear();
  for (size_t i = 0; i < _results.size(); ++i) {
    const float score = GetScore(_spheres[i], eye);
    _results[i].SetScore(score);
    if (score > 0) _scores.push_back(score);
  }
  _isModified = true;
  if (_scores.size() <= _maxCount) return;
  const auto last = _scores.begin() + static_cast<std::ptrdiff_t>(_maxCount);
  std::ranges::nth_element(_scores, last, std::greater<>());
  for (CullingResult& result : _results) {
    if (result.GetScore() <= *last) result.SetScore(0);
  }
}

double View::GetLoadedShare() const {
  int seen = 0, loaded = 0;
  for (size_t i = 0; i < _parts.size(); ++i) {
    if (_results[i].GetScore() <= 0) continue;
    ++seen;
    loaded += _parts[i]->IsLoaded();
  }
  return seen > 0 ? static_cast<double>(loaded) / seen : 1;
}
