// What QORRepRender leaves out: by layer, by filter, and because a render engine draws it.

#include <algorithm>
#include <cstring>

#include "Engine/VKLKernel.h"
#include "System/QORGetEnv.h"
#include "culling/QORCullingRender.h"
#include "filters/QORVisAnnotation.h"
#include "filters/QORVisFiltersStack.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "reps/QOR3DFilterBagRep.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr int FilteredLayers = 1000;

// The variable is read at the first call and kept for the process, so a later change has no
// effect. Just the exact text "0" turns the check off; an unset variable leaves it on.
bool IsOccurrenceGraphOff() {
  static const bool isOff = [] {
    const char* const value = QORGetEnv("VisNoOccurrenceGraph");
    return value && std::strcmp(value, "0") == 0;
  }();
  return isOff;
}

bool IsObserved(const QORRep& rep, const std::vector<const VisSGOccurrenceObserver*>& observers) {
  return std::ranges::any_of(observers,
                             [&](const VisSGObserver* observer) { return rep.IsObservable(*observer); });
}

}  // namespace

// Gives 1 when the rep is left out and 0 when it is entered. Only a 0 may be followed by
// EndFilterRepresentation, which lowers the depths raised here. Say A is observed, B below it
// isn't, and C lies below B: _unobservedDepth goes 0, 1, 2, and the ends bring it back to 1, 0, 0.
int QORRepRender::FilterRepresentation(QORRep& rep) {
  // This refusal hasn't raised _compiledRepDepth, so nothing has to be ended here.
  if (!DrawCompiledRep(rep)) return 1;
  const bool isLeftToEngine = _ignoreCompiledRep && _unobservedDepth == 0 && IsWhollyObserved(rep);
  // The filter stack is asked last because it is told of a rep that passes. A rep dropped by a
  // later test would stay open there.
  if (isLeftToEngine || IsLayerFiltered(rep) || IsFilteredByStack(rep)) {
    EndDrawCompiledRep(rep);  // nobody ends a rep that is left out
    return 1;
  }
  // Engines may draw what is below, but only elsewhere in the scene.
  if (_unobservedDepth != 0 || !IsObserved(rep, _compiledRepObservers)) ++_unobservedDepth;
  return 0;
}

// An observer has the rep and all that shows below it, be it for an annotation that brings back what is
// hidden.
bool QORRepRender::IsWhollyObserved(QORRep& rep) const {
  VisSGOccurrenceHook* const hook = rep.GetObserverHook();
  // One observer has to meet all conditions alone; two that have half the hierarchy each don't
  // count.
  return hook && std::ranges::any_of(_compiledRepObservers, [&](const VisSGObserver* observer) {
           const bool showsHidden =
               _showSpace && (_annotationCounter != 0 || hook->HasAFForceShowNodeInHierarchy(observer));
           return !hook->HasUnobservedNodeInHierarchy(observer, _showSpace) &&
                  !(showsHidden && hook->HasUnobservedNodeInHierarchy(observer, 0)) &&
                  (IsOccurrenceGraphOff() || !hook->HasMissingChildInOccurrenceGraph(observer));
         });
}

// SetLayersFilter leaves no mask when it would filter nothing. Layers outside 0 to 999 pass.
bool QORRepRender::IsLayerFiltered(QORRep& rep) const {
  if (!_layersFilter) return false;
  const int layer = rep.GetLayerNumber();
  return layer >= 0 && layer < FilteredLayers && _layersFilter[layer];
}

bool QORRepRender::HasFilters() const {
  return _filters && !_filters->IsEmpty();
}

// A rep that passes is told to the filters.
bool QORRepRender::IsFilteredByStack(QORRep& rep) {
  if (!HasFilters()) return false;
  VisFilteringEnums reason{};
  const bool filtered = _filters->IsFiltered(rep, *this, reason, _showingFilters);
  // Kept for EntersUnderAnnotations, which decides by the reason and not by the result alone.
  _filteringReason = reason;
  if (!filtered) _filters->FilterRepresentation(rep, *this);
  return filtered;
}

// Counterpart of a FilterRepresentation that gave 0. The zero tests suit reps that weren't
// counted: those lie above the counted ones, so the depths are back at zero when their turn comes.
void QORRepRender::EndFilterRepresentation(QORRep& rep) {
  EndDrawCompiledRep(rep);
  if (_unobservedDepth != 0) --_unobservedDepth;
  if (HasFilters()) _filters->EndFilterRepresentation(rep, *this);
}

void QORRepRender::PushFilter(QORVisFilter* filter) {
  if (!filter) return;
  if (!_filters) _filters = QORVisFiltersStack::Create();
  filter->Push(*this, *_filters);
  CountAnnotation(*filter, 1);
}

void QORRepRender::PopFilter(QORVisFilter* filter) {
  if (!filter || !_filters) return;
  filter->Pop(*this, *_filters);
  // The test keeps the counter from going below zero when the push wasn't counted.
  if (_annotationCounter != 0) CountAnnotation(*filter, -1);
}

void QORRepRender::CountAnnotation(const QORVisFilter& filter, int step) {
  // The type has to be tested before the cast. Only annotations that force showing count, and only
  // while _showSpace is 1.
  if (_showSpace != 1 || !filter.IsATypeOfFilter(QORVisAnnotation::GetFilterType()) ||
      static_cast<const QORVisAnnotation&>(filter).GetMode() != QORVisAnnotation::ForceShow)
    return;
  _annotationCounter += step;
}

// Hidden reps come this far under such annotations. Of a hidden rep's content only what they show counts.
bool QORRepRender::EntersUnderAnnotations(QORRep& rep) {
  if (!_showSpace || !(IsAPickingRender() || IsACullingRender() || IsA3DBoundingBoxRender())) return true;
  if (_filteringReason == VisFiltering_ForceShowAnnotated) {
    _showingFilters = AllFilters;
    return true;
  }
  // A hidden rep on the way to a shown one narrows _showingFilters to the filters now on the
  // stack. With 3 there and 5 at a hidden rep further down, the minimum keeps 3. A rep that is
  // neither hidden nor on such a way enters only while nothing above has narrowed it.
  const bool hidden = rep.IsHidden(), leadsToShown = _filteringReason == VisFiltering_ForceShowOnPath;
  if (hidden && leadsToShown)
    _showingFilters = std::min(_showingFilters, static_cast<int>(_filters->GetFilters().size()));
  return leadsToShown || (!hidden && _showingFilters == AllFilters);
}

void QORRepRender::AddFilterForMainViewpoints(QORVisFilter* filter) {
  // A filter that is already listed is skipped, so the list holds one reference for it.
  if (!filter || std::ranges::count(_mainViewpointFilters, filter)) return;
  filter->AddRef();
  _mainViewpointFilters.push_back(filter);
}

// The main 3D viewpoint gets the filters added here, a 2D one brings its own, and other 3D
// viewpoints get none.
void QORRepRender::PushViewpointFilters(QORViewpoint& viewpoint) {
  if (QOR3DViewpoint::AsMain(&viewpoint)) {
    for (QORVisFilter* filter : _mainViewpointFilters) PushFilter(filter);
  } else if (!viewpoint.Is3D()) {
    for (QORVisFilter* filter : static_cast<QOR2DViewpoint&>(viewpoint).GetVisFilters()) PushFilter(filter);
  }
}

// The last one first: each puts back what it found.
void QORRepRender::PopViewpointFilters(QORViewpoint& viewpoint) {
  if (QOR3DViewpoint::AsMain(&viewpoint)) {
    for (size_t i = _mainViewpointFilters.size(); i-- > 0;) PopFilter(_mainViewpointFilters[i]);
  } else if (!viewpoint.Is3D()) {
    const list<QORVisFilter>& filters = static_cast<QOR2DViewpoint&>(viewpoint).GetVisFilters();
    for (int i = filters.Size(); i-- > 0;) PopFilter(filters[i]);
  }
}

// The mask must have 1000 entries and is copied. One without a set entry leaves the pointer null,
// which spares IsLayerFiltered the lookup.
void QORRepRender::SetLayersFilter(const unsigned char* mask) {
  _layersFilter.reset();
  if (std::all_of(mask, mask + FilteredLayers, [](unsigned char on) { return !on; })) return;
  unsigned char* const copy = new unsigned char[FilteredLayers];
  std::copy_n(mask, FilteredLayers, copy);
  _layersFilter.reset(copy);
}

// Gives 0 for a rep that is left to the engines, else 1. Only the last path raises
// _compiledRepDepth; below it the tests are skipped and each rep adds one level that
// EndDrawCompiledRep takes off.
int QORRepRender::DrawCompiledRep(QORRep& rep) {
  if (_compiledRepDepth == 0) {
    if (!_ignoreCompiledRep) return 1;
    if (rep.IsObservable()) {
      const bool compiled = rep.IsCompiledHierarchy();
      // Without observers the compiled state decides alone, and reps below an uncompiled one are
      // tested again.
      if (_compiledRepObservers.empty()) return !compiled;
      // With draw order the depth stays at zero here, so compiled reps further down are still
      // found and can move _drawOrder on.
      if (!compiled && VKL::IsDrawOrderActivated()) return 1;
      if (compiled && IsObserved(rep, _compiledRepObservers)) {
        // What is recorded next comes behind what the engines draw of the rep.
        if (!VKL::IsDrawOrderActivated() || !GetMetaObject()->IsAKindOf(QORCullingRender::MetaObject()))
          return 0;
        // Each observer starts from the same order, and the furthest result wins: from 5, answers
        // of 7 and 6 give 7.
        const int current = _drawOrder;
        for (const VisSGObserver* const observer : _compiledRepObservers)
          _drawOrder = std::max(_drawOrder, rep.GetObserverHook()->GetNextDrawOrder(observer, current));
        return 0;
      }
    }
  }
  // Below a rep that no engine knows, all are visited.
  ++_compiledRepDepth;
  return 1;
}

void QORRepRender::EndDrawCompiledRep(QORRep&) {
  if (_compiledRepDepth != 0) --_compiledRepDepth;
}

void QORRepRender::SetIgnoreCompiledRep(unsigned on) {
  _ignoreCompiledRep = on != 0;
}

// Refuses null and duplicates. The bare pointer is kept, so an observer has to be unregistered
// before it goes away.
bool QORRepRender::RegisterObserverForCompiledRep(const VisSGOccurrenceObserver* observer) {
  if (!observer || std::ranges::count(_compiledRepObservers, observer)) return false;
  _compiledRepObservers.push_back(observer);
  return true;
}

bool QORRepRender::UnregisterObserverForCompiledRep(const VisSGOccurrenceObserver* observer) {
  return std::erase(_compiledRepObservers, observer) != 0;
}
