/*
 * Keeps a few clipping spheres in a fixed array and hands them to a render or a visitor. The first
 * _count entries are the live ones: adding appends behind them and nothing takes one out, so the
 * index of a sphere stays good. Push and Pop register the filter itself with the render, while
 * Visit sends the spheres one by one.
 */
#include "filters/l_QORVisClippingSphereFilter.h"

#include <cmath>
#include <utility>

#include "Engine/VisSGFilterVisitor.h"
#include "filters/QORVisPublisher.h"
#include "render/QORRepRender.h"

l_QORVisClippingSphereFilter::~l_QORVisClippingSphereFilter() = default;

bool l_QORVisClippingSphereFilter::AddClippingSphere(const QORMathPoint& center, float radius) {
  if (_count == MaxSpheres) return false;
  _spheres[_count++] = {center, radius};
  return true;
}

bool l_QORVisClippingSphereFilter::SetClippingSphereInfo(unsigned index, const QORMathPoint& center,
                                                         float radius) {
  constexpr double SmallestChange = 1e-5;
  if (index >= _count) return false;
  Sphere& sphere = _spheres[index];
  // Both parts must be nearly the same for a refusal: 0.00001 for the radius, and 0.00001 for the
  // squared distance, a move of about 0.003. The comparison is with the stored sphere, so a run of
  // tiny steps adds up until one gets through.
  if (std::fabs(sphere.radius - radius) <= SmallestChange &&
      sphere.center.SquareDistanceTo(center) <= SmallestChange)
    return false;
  sphere = {center, radius};
  return true;
}

bool l_QORVisClippingSphereFilter::GetClippingSphereInfo(unsigned index, QORMathPoint& center,
                                                         float& radius) const {
  if (index >= _count) return false;
  center = _spheres[index].center;
  radius = _spheres[index].radius;
  return true;
}

HRESULT l_QORVisClippingSphereFilter::SetClippingDescFlags(unsigned flags) {
  return std::exchange(_flags, flags) == flags ? E_FAIL : S_OK;
}

void l_QORVisClippingSphereFilter::Push(QORRepRender& render, QORVisFiltersStack&) {
  render.AddClippingSpheres(this);
}

void l_QORVisClippingSphereFilter::Pop(QORRepRender& render, QORVisFiltersStack&) {
  render.RemoveClippingSpheres(this);
}

HRESULT l_QORVisClippingSphereFilter::Publish(QORVisPublisher& publisher) {
  return publisher.PublishSection("QORVisClippingSphereFilter");
}

void l_QORVisClippingSphereFilter::Visit(VisSGFilterVisitor& visitor) const {
  for (unsigned i = 0; i < _count; ++i) {
    // The flags go along with each sphere, so a filter without spheres sends no flags either.
    const QORMathPointf center(_spheres[i].center);
    const float coordinates[] = {center.x, center.y, center.z};
    visitor.VisitClippingSphere(coordinates, _spheres[i].radius);
    visitor.SetClippingDescription(VisSGFilterVisitor::ClippingSpheres, _flags);
  }
}
