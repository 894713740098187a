#include "reps/QOR3DFilterBagRep.h"

#include <algorithm>
#include <ranges>

#include "composites/QORSGDrawOverride.h"
#include "filters/QORVisFilter.h"
#include "render/QORRender.h"
#include "services/VisSGObservableStatus.h"

QORImplementClass(QOR3DFilterBagRep, QOR3DBagRep);

QOR3DFilterBagRep::QOR3DFilterBagRep() = default;
QOR3DFilterBagRep::~QOR3DFilterBagRep() = default;

QOR3DFilterBagRep* QOR3DFilterBagRep::CreateRep() {
  auto* const bag = new QOR3DFilterBagRep;
  if (bag) VisSGObservableStatus::SetObservable(*bag, 1);
  return bag;
}

HRESULT QOR3DFilterBagRep::AddFilter(QORVisFilter* filter) {
  if (!filter || std::ranges::count(_filters, filter, &QORHolder<QORVisFilter>::get)) return E_FAIL;
  _filters.push_back(QORHold(filter));
  return S_OK;
}

HRESULT QOR3DFilterBagRep::RemoveFilter(QORVisFilter* filter) {
  return std::erase_if(_filters, [=](const auto& own) { return own.get() == filter; }) ? S_OK : E_FAIL;
}

void QOR3DFilterBagRep::EmptyFilters() {
  _filters.clear();
}

int QOR3DFilterBagRep::GetFilterNumber(unsigned type) const {
  if (type == QORVisFilter::GetFilterType()) return 0;
  return static_cast<int>(
      std::ranges::count_if(_filters, [=](const auto& own) { return own->IsATypeOfFilter(type); }));
}

void QOR3DFilterBagRep::PushFilters(QORRender& render) const {
  for (const auto& filter : _filters) render.PushFilter(filter.get());
}

void QOR3DFilterBagRep::PopFilters(QORRender& render) const {
  for (const auto& filter : _filters | std::views::reverse) render.PopFilter(filter.get());
}

// The filters are meant in the frame of the children.
void QOR3DFilterBagRep::DrawShading(QORRender& render, int inside) {
  int wholeInside = inside;
  if (!OkToDraw(render, &wholeInside) || QORSGDrawShadingOverride(this, &render, wholeInside, nullptr))
    return;
  render.SetInside(wholeInside);
  if (QORRender* const target = _matrix ? render.PushMatrix(*_matrix) : &render) {
    PushFilters(*target);
    target->PushReference();
    for (int i = 0; QORRep* const child = _children[i]; ++i) child->Draw(*target, wholeInside);
    target->PopReference();
    PopFilters(*target);
    if (_matrix) render.PopMatrix(target);
  }
  render.SetInside(inside);
}

void QOR3DFilterBagRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  PushFilters(render);
  QOR3DBagRep::DrawPath(render, inside, path);
  PopFilters(render);
}
