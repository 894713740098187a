/*
 * Keeps the letters that a traversal is under and puts its questions to them. Questions run from
 * the top down and stop at the first letter that leaves the item out; the end calls run from the
 * bottom up, so that they undo the filtering in reverse order. Layer masks form a second stack,
 * where the top entry already includes what it was combined with. The stack holds a reference on a
 * letter from its push to its pop.
 */
#include "filters/QORVisFiltersStack.h"

#include <algorithm>
#include <ranges>

namespace {

// The answer comes as a reference because the callback writes it: it must be read afresh after a
// filter was asked. A caller that passes the constant 0 reaches the whole stack. What the filters
// return is dropped.
HRESULT AskFromTop(const std::vector<l_QORVisFilter*>& filters, const int& filtered, auto&& ask) {
  for (auto filter = filters.rbegin(); filter != filters.rend(); ++filter) {
    ask(**filter);
    if (filtered) break;
  }
  return S_OK;
}

int GetRank(VisFilteringEnums reason) {
  return reason == VisFiltering_ForceShowAnnotated ? 2 : reason == VisFiltering_ForceShowOnPath;
}

}  // namespace

QORVisFiltersStack::~QORVisFiltersStack() {
  while (!_filters.empty()) PopFilter();
}

void QORVisFiltersStack::Release() {
  if (--_references == 0) delete this;
}

void QORVisFiltersStack::PushFilter(l_QORVisFilter* filter) {
  if (!filter) return;
  filter->AddRef();
  _filters.push_back(filter);
}

void QORVisFiltersStack::PopFilter() {
  if (_filters.empty()) return;
  l_QORVisFilter* const top = _filters.back();
  // Taken off before its release, so that the stack holds no pointer to a letter that may be gone.
  _filters.pop_back();
  top->Release();
}

l_QORVisFilter* QORVisFiltersStack::FindFilter(const l_QORVisFilter& letter) const {
  for (l_QORVisFilter* const filter : _filters | std::views::reverse)
    if (&filter->GetLetter() == &letter) return filter;
  return nullptr;
}

// The first mask is taken as it is, whatever the value of combine. Above another one, 0 replaces
// and 1 merges: a layer with 0 here and 1 below becomes 1. Other values push nothing there, so a
// PopLayerMask to match would remove the mask below.
void QORVisFiltersStack::PushLayerMask(const unsigned char mask[LayerCount], int combine) {
  if (!_layerMasks.empty() && combine != 0 && combine != 1) return;
  std::array<unsigned char, LayerCount> layers;
  if (combine == 1 && !_layerMasks.empty()) {
    std::transform(mask, mask + LayerCount, _layerMasks.back().begin(), layers.begin(),
                   [](unsigned char a, unsigned char b) { return a || b; });
  } else {
    std::copy_n(mask, LayerCount, layers.begin());
  }
  _layerMasks.push_back(layers);
}

void QORVisFiltersStack::PopLayerMask() {
  if (!_layerMasks.empty()) _layerMasks.pop_back();
}

void QORVisFiltersStack::GetLayerMask(unsigned char mask[LayerCount]) const {
  if (_layerMasks.empty())
    std::fill_n(mask, LayerCount, 0);
  else
    std::copy(_layerMasks.back().begin(), _layerMasks.back().end(), mask);
}

int QORVisFiltersStack::IsFiltered(QORRep& rep, QORRender& render, VisFilteringEnums& reason,
                                   int lowest) const {
  for (int i = static_cast<int>(_filters.size()); i-- > 0;) {
    VisFilteringEnums given{};
    const int filtered = _filters[i]->IsFiltered(rep, render, given);
    // With 5 filters and a lowest of 2, filters 4, 3 and 2 are asked but only 1 and 0 may give the
    // reason. The caller's value competes as well: ForceShowOnPath, of rank 1, yields to
    // ForceShowAnnotated, of rank 2, but not to a reason of rank 0. At equal rank the lower filter
    // wins, being asked later.
    if (i < lowest && given >= VisFiltering_FirstForRenders && given <= VisFiltering_LastForRenders &&
        GetRank(given) >= GetRank(reason))
      reason = given;
    if (filtered) return 1;
  }
  return 0;
}

void QORVisFiltersStack::FilterRepresentation(QORRep& rep, QORRender& render) const {
  for (auto filter = _filters.rbegin(); filter != _filters.rend(); ++filter) {
    (*filter)->FilterRepresentation(rep, render);
  }
}

void QORVisFiltersStack::EndFilterRepresentation(QORRep& rep, QORRender& render) const {
  // Bottom up, against the order of FilterRepresentation: the filter that acted last is undone
  // first.
  for (l_QORVisFilter* const filter : _filters) filter->EndFilterRepresentation(rep, render);
}

HRESULT QORVisFiltersStack::IsFiltered(IVisSGNode& node, VisSGVisitor& visitor, int& filtered) const {
  return AskFromTop(_filters, filtered,
                    [&](l_QORVisFilter& filter) { filter.IsFiltered(node, visitor, filtered); });
}

HRESULT QORVisFiltersStack::FilterSGNode(IVisSGNode& node, VisSGVisitor& visitor) const {
  return AskFromTop(_filters, 0, [&](l_QORVisFilter& filter) { filter.FilterSGNode(node, visitor); });
}

HRESULT QORVisFiltersStack::EndFilterSGNode(IVisSGNode& node, VisSGVisitor& visitor) const {
  for (l_QORVisFilter* const filter : _filters) filter->EndFilterSGNode(node, visitor);
  return S_OK;
}

HRESULT QORVisFiltersStack::IsSGPointFiltered(_VisDataType type, const void* point, VisSGVisitor& visitor,
                                              int& filtered) const {
  return AskFromTop(_filters, filtered, [&](l_QORVisFilter& filter) {
    filter.IsSGPointFiltered(type, point, visitor, filtered);
  });
}

HRESULT QORVisFiltersStack::IsSGLineFiltered(_VisDataType type, const void* p1, const void* p2,
                                             VisSGVisitor& visitor, int& filtered) const {
  return AskFromTop(_filters, filtered, [&](l_QORVisFilter& filter) {
    filter.IsSGLineFiltered(type, p1, p2, visitor, filtered);
  });
}

HRESULT QORVisFiltersStack::IsSGTriangleFiltered(_VisDataType type, const void* p1, const void* p2,
                                                 const void* p3, VisSGVisitor& visitor, int& filtered) const {
  return AskFromTop(_filters, filtered, [&](l_QORVisFilter& filter) {
    filter.IsSGTriangleFiltered(type, p1, p2, p3, visitor, filtered);
  });
}
