#include "reps/QOR3DFilterBagRep.h"

#include <algorithm>
#include <ranges>

#include "composites/QORSGDrawOverride.h"
#include "filters/QORVisFilter.h"
#include "graph/QORInsideHidden.h"
#include "occurrence/VisSGObservableStatus.h"
#include "render/QORRender.h"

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

void QOR3DFilterBagRep::DrawShading(QORRender& render, int inside) {
  int wholeInside = inside;
  if (OkToDraw(render, &wholeInside) && !QORSGDrawShadingOverride(this, &render, wholeInside, nullptr))
    DrawChildren(render, inside, wholeInside);
}

// Unlike a plain bag, it is entered as in a frame: what it imposes also holds on a path.
void QOR3DFilterBagRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (IsFiltered() || QORSGDrawPathOverride(this, &render, inside, path) || IsHiddenFromPaths(render)) return;
  const QORInsideHidden marker(render, HidesChildrenOnPaths(render));
  void* context = nullptr;
  if (render.DrawRepresentation(*this, inside, context)) DrawContentOnPath(render, inside, path);
  render.EndDrawRepresentation(*this, context);
}
