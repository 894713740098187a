/*
 * Keeps a list of filters on a bag and passes their effect on to what is drawn below it. Hold and
 * Drop keep the filters and the subscriptions to their notifications in step; adding, removing and
 * assigning go through them, then settle the force-show count and whether the bag can be observed,
 * and report to observers last. Changes inside a filter come back through UpdateFilterCB. Filters
 * reach a render by PushFilters and PopFilters, and a visitor by the adapter, and both take them
 * off in reverse order.
 */
#include "reps/QOR3DFilterBagRep.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>

#include "Engine/VisSGFilterVisitor.h"
#include "System/QORGetEnv.h"
#include "adapters/VisSG3DNodeGroupAdapter.h"
#include "base/QORSizeInBytes.h"
#include "composites/QORSGDrawOverride.h"
#include "filters/QORFilterNotification.h"
#include "filters/QORVisAnnotation.h"
#include "filters/QORVisBeforeDrawData.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/QORVisClippingVolumesFilter.h"
#include "filters/QORVisCurveClippingFilter.h"
#include "filters/QORVisGASInheritFilter.h"
#include "filters/QORVisLayerFilter.h"
#include "filters/QORVisRepViewModeFilter.h"
#include "filters/QORVisZModeFilter.h"
#include "graph/QORBagChildren.h"
#include "graph/QOREditWatch.h"
#include "graph/QORInsideHidden.h"
#include "graph/QORRepChange.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "render/QORRender.h"
#include "visit/VisSGVisitor.h"

QORImplementClass(QOR3DFilterBagRep, QOR3DBagRep);

namespace {

// What observers hear: the code of the render property, and the action on the filter.
struct Change {
  // Report sends the first with what the change does, and the second with the filter that caused
  // it.
  uint32_t property, action;
};
constexpr Change Added{0, VisSGFilter_Added}, Removed{1, VisSGFilter_Removed},
    AllRemoved{2, VisSGFilter_Removed}, Modified{3, VisSGFilter_Edited};

// The filter's own type test guards the cast. Null gives null, so callers can ask about a filter
// they don't have.
template <class Filter>
Filter* As(QORVisFilter* filter) {
  return filter && filter->IsATypeOfFilter(Filter::GetFilterType()) ? static_cast<Filter*>(filter) : nullptr;
}

// The caller picks the winner by the order of the range: the list as it is gives the filter added
// first, a reversed view the one added last.
template <class Filter>
Filter* FindFirst(auto&& filters) {
  for (const QORHolder<QORVisFilter>& filter : filters) {
    if (Filter* const found = As<Filter>(filter.get())) return found;
  }
  return nullptr;
}

// These are reported as a change of attributes instead of a render property, and also one by one
// when all filters go.
bool ActsOnAttributes(QORVisFilter* filter) {
  return As<QORVisRepViewModeFilter>(filter) || As<QORVisGASInheritFilter>(filter) ||
         As<QORVisZModeFilter>(filter);
}

bool ShowsHidden(QORVisFilter* filter) {
  const QORVisAnnotation* const annotation = As<QORVisAnnotation>(filter);
  return annotation && annotation->GetMode() == QORVisAnnotation::ForceShow;
}

bool CanBeObserved(const QORHolder<QORVisFilter>& held) {
  // Read once per process. Unset, 0 or text that isn't a number leaves annotations observable;
  // with 1, a bag that holds an annotation can't be observed.
  static const bool annotationsCount = [] {
    const char* const value = QORGetEnv("ObserveAnnoteFilter");
    return value && std::atoi(value) != 0;
  }();
  QORVisFilter* const filter = held.get();
  if (As<QORVisAnnotation>(filter)) return !annotationsCount;
  if (const auto* const volumes = As<QORVisClippingVolumesFilter>(filter)) return volumes->IsObservable();
  // A kind that isn't named here, such as a layer filter, keeps the whole bag from being observed.
  return ActsOnAttributes(filter) || As<QORVisClippingFilter>(filter) ||
         As<QORVisClippingSphereFilter>(filter) || As<QORVisCurveClippingFilter>(filter);
}

// Of any filter but an annotation; null stands for all.
void Report(QORRep& bag, QORVisFilter* filter, Change change) {
  // Only observers want to know what it does, which may take long to find out.
  if (!bag.GetObserverHook()) return QOREditWatch::Tell(bag);
  VisSGOccurrenceUpdateData effect;
  // For null this is false, so the removal of all filters goes out as a render property.
  if (ActsOnAttributes(filter)) {
    effect.kind = VisSGFeature_Attributes;
    effect.flag2 = 1;
  } else {
    effect = VisSGOccurrenceUpdateData::MakeRenderPropUpdate(change.property, filter);
  }
  // The effect goes first and the cause second, as two separate changes.
  QORTellChange(bag, effect);
  VisSGOccurrenceUpdateData cause = VisSGOccurrenceUpdateData::MakeFilterUpdate();
  cause.object = filter;
  cause.objectValue = change.action;
  QORTellChange(bag, cause);
}

void ReportAnnotation(QORRep& bag, const QORVisAnnotation& annotation, QORFilterNotificationType type) {
  // Relies on the order of the enumeration: what lies outside this range is dropped without a
  // report. Within it, "added to a bag" becomes 1, and a cleared annotation is reported as one
  // that lost all its paths.
  if (type < QORFilterCleared || type > QORFilterPathModified) return;
  VisSGOccurrenceUpdateData change;
  change.kind = VisSGFeature_AnnotationFilter;
  // The actions count from "added to a bag".
  change.parameter = (type == QORFilterCleared ? QORFilterAllPathsRemoved : type) - QORFilterAddedToBag + 1;
  change.object = &annotation;
  QORTellChange(bag, change);
}

// For filters that come or go together: the kinds that a report of all of them leaves out.
void ReportOtherKinds(QORRep& bag, const std::vector<QORHolder<QORVisFilter>>& filters, bool added) {
  for (const QORHolder<QORVisFilter>& filter : filters) {
    if (const QORVisAnnotation* const annotation = As<QORVisAnnotation>(filter.get())) {
      // On removal, filters that are neither annotations nor act on attributes are skipped, as the
      // AllRemoved of EmptyFilters speaks for them. Additions have no such summary, so each is
      // reported.
      ReportAnnotation(bag, *annotation, added ? QORFilterAddedToBag : QORFilterRemovedFromBag);
    } else if (added || ActsOnAttributes(filter.get())) {
      Report(bag, filter.get(), added ? Added : Removed);
    }
  }
}

}  // namespace

QOR3DFilterBagRep::QOR3DFilterBagRep() = default;

QOR3DFilterBagRep::QOR3DFilterBagRep(const QOR3DFilterBagRep& source)
    : QOR3DBagRep(source),
      _forceShowCount(source._forceShowCount),
      _wantsObservable(source._wantsObservable) {
  // The filters are shared with the source, not cloned, but the copy subscribes to each on its own
  // account. Nothing is reported.
  for (const auto& filter : source._filters) Hold(*filter);
}

QOR3DFilterBagRep& QOR3DFilterBagRep::operator=(const QOR3DFilterBagRep& source) {
  // Without this, emptying the bag would also empty the source before it is read.
  if (this == &source) return *this;
  EmptyFilters();
  for (const auto& filter : source._filters) Hold(*filter);
  SetForceShowCount(source._forceShowCount);
  // Comes after the new filters are held and before they are reported, as in AddFilter.
  CheckFiltersForObserver();
  ReportOtherKinds(*this, _filters, true);
  return *this;
}

// Unsubscribes from each filter, since one that is shared may outlive the bag and would go on
// calling it. Observers aren't told.
QOR3DFilterBagRep::~QOR3DFilterBagRep() {
  while (!_filters.empty()) Drop(_filters.size() - 1);
}

QOR3DFilterBagRep* QOR3DFilterBagRep::CreateRep() {
  auto* const bag = new QOR3DFilterBagRep;
  // The class's operator new is noexcept and may return null, which is then passed on to the
  // caller.
  if (bag) VisSGObservableStatus::SetObservable(*bag, 1);
  return bag;
}

// The filters hold from the visit of the bag to the last of its children.
class QOR3DFilterBagRep::Adapter final : public VisSG3DNodeGroupAdapter {
 public:
  HRESULT Visit(VisSGVisitor& visitor, bool& goOn) override {
    std::vector<QORHolder<QORVisFilter>> filters;  // the visitor may change those of the bag
    // Holders of its own keep the filters alive, and ensure that exactly those added to the
    // context are removed from it, even if the bag loses some during the visit.
    for (const auto& filter : static_cast<QOR3DFilterBagRep*>(Rep())->_filters)
      filters.push_back(QORHold(filter.get()));
    VisSGVisitorContext& context = visitor.GetVisitorContext();
    for (const auto& filter : filters) context.AddFilter(*filter->GetIVisSGFilter());
    const HRESULT result = VisSG3DNodeGroupAdapter::Visit(visitor, goOn);
    // Last in, first out, whatever the result of the visit.
    for (; !filters.empty(); filters.pop_back()) context.RemoveFilter(*filters.back()->GetIVisSGFilter());
    return result;
  }
};

// The memory comes from VisSGAllocate, which is told of the adapter type, so it has to go back
// through VisSGFree and not the global delete.
void* QOR3DFilterBagRep::operator new(size_t size) noexcept {
  return VisSGAllocate<Adapter>(size);
}
void QOR3DFilterBagRep::operator delete(void* rep) {
  VisSGFree(rep);
}

void QOR3DFilterBagRep::Hold(QORVisFilter& filter) {
  // Each filter has its subscription, and none is held where memory runs out.
  _subscriptions.reserve(_filters.size() + 1);
  // With room made in both lists first, neither push_back has to allocate, so one list can't grow
  // without the other.
  _filters.reserve(_filters.size() + 1);
  _subscriptions.push_back(::AddCallback(this, filter.GetSender(), QORFilterNotification::ClassName(),
                                         &QOR3DFilterBagRep::UpdateFilterCB));
  _filters.push_back(QORHold(&filter));
}

// The index must be valid and means the same filter in both lists. The holder is returned so that
// the filter outlives its removal, for as long as the caller needs it for a report.
QORHolder<QORVisFilter> QOR3DFilterBagRep::Drop(size_t index) {
  QORHolder<QORVisFilter> filter = std::move(_filters[index]);
  ::RemoveCallback(filter->GetSender(), _subscriptions[index]);
  _filters.erase(_filters.begin() + index);
  _subscriptions.erase(_subscriptions.begin() + index);
  return filter;
}

HRESULT QOR3DFilterBagRep::AddFilter(QORVisFilter* filter) {
  // Null and a filter that is already held are refused, with nothing changed. A second
  // subscription would report each change twice.
  if (!filter || std::ranges::count(_filters, filter, &QORHolder<QORVisFilter>::get)) return E_FAIL;
  Hold(*filter);
  CheckFiltersForObserver();
  if (const QORVisAnnotation* const annotation = As<QORVisAnnotation>(filter)) {
    // Adds 1 for an annotation that forces hidden things to show, and 0 for another.
    SetForceShowCount(_forceShowCount + ShowsHidden(filter));
    ReportAnnotation(*this, *annotation, QORFilterAddedToBag);
    // An annotation that arrives with paths gets a second report for them, after the one for
    // itself.
    if (annotation->GetNumPaths() != 0) ReportAnnotation(*this, *annotation, QORFilterAllPathsAdded);
  } else {
    Report(*this, filter, Added);
  }
  return S_OK;
}

HRESULT QOR3DFilterBagRep::RemoveFilter(QORVisFilter* filter) {
  const auto place = std::ranges::find(_filters, filter, &QORHolder<QORVisFilter>::get);
  if (place == _filters.end()) return E_FAIL;
  // This may be the last reference, and the filter is still used below.
  const QORHolder<QORVisFilter> held = Drop(place - _filters.begin());
  CheckFiltersForObserver();
  if (const QORVisAnnotation* const annotation = As<QORVisAnnotation>(filter)) {
    SetForceShowCount(_forceShowCount - ShowsHidden(filter));
    // The reverse of AddFilter: first the paths go, then the annotation.
    if (annotation->GetNumPaths() != 0) ReportAnnotation(*this, *annotation, QORFilterAllPathsRemoved);
    ReportAnnotation(*this, *annotation, QORFilterRemovedFromBag);
  } else {
    Report(*this, filter, Removed);
  }
  return S_OK;
}

void QOR3DFilterBagRep::EmptyFilters() {
  if (_filters.empty()) return;
  std::vector<QORHolder<QORVisFilter>> dropped;
  while (!_filters.empty()) dropped.push_back(Drop(_filters.size() - 1));
  // By now the list is empty, so what observers ask the bag while they are told shows the final
  // state. The dropped filters live on until the last report.
  SetForceShowCount(0);
  CheckFiltersForObserver();
  ReportOtherKinds(*this, dropped, false);
  Report(*this, nullptr, AllRemoved);
}

void QOR3DFilterBagRep::SetForceShowCount(int count) {
  // Compared with the mode as it is before the assignment. While the mode is on, going from 2 to 1
  // leaves the bounds alone, but going to 0 invalidates them.
  const bool changesBounds = (count != 0) != HasAFForceShowMode();
  _forceShowCount = count;
  if (changesBounds) SetInvalid();
}

void QOR3DFilterBagRep::CheckFiltersForObserver() {
  // Remembers the wish before the next call may turn the status off. Once the filter that stood in
  // the way is gone, the bag can be observed again; with no filters at all, the wish alone
  // decides.
  if (IsObservable()) _wantsObservable = true;
  VisSGObservableStatus::SetObservable(*this,
                                       _wantsObservable && std::ranges::all_of(_filters, CanBeObserved));
}

void QOR3DFilterBagRep::UpdateFilterCB(const char*, void* sender, QORNotification* notification, void*, int) {
  auto* const change = static_cast<QORFilterNotification*>(notification);
  if (!change) return;
  switch (change->GetFilterNotificationType()) {
    case QORFilterCleared:
    case QORFilterPathAdded:
    case QORFilterPathRemoved:
    case QORFilterPathModified:
    case QORFilterInvalidated:
      // These five types invalidate the bag and are then reported like a plain modification, which
      // doesn't invalidate it.
      SetInvalid();
      [[fallthrough]];
    case QORFilterModified:
      if (sender) UpdateFilter(static_cast<QORFilterEventSender*>(sender)->GetFilter(), change);
      break;
    default:  // the bag sends the others itself
      break;
  }
}

void QOR3DFilterBagRep::UpdateFilter(QORVisFilter* filter, QORFilterNotification* notification) {
  if (const QORVisAnnotation* const annotation = As<QORVisAnnotation>(filter)) {
    // An annotation passes on the exact type of the notification, while other filters are just
    // reported as modified.
    if (notification) ReportAnnotation(*this, *annotation, notification->GetFilterNotificationType());
  } else if (filter) {
    Report(*this, filter, Modified);
  }
}

int QOR3DFilterBagRep::GetFilterNumber(unsigned type) const {
  // The base type gets 0, not the number of all filters.
  if (type == QORVisFilter::GetFilterType()) return 0;
  return static_cast<int>(
      std::ranges::count_if(_filters, [=](const auto& own) { return own->IsATypeOfFilter(type); }));
}

void QOR3DFilterBagRep::Visit(VisSGFilterVisitor& visitor) const {
  for (const auto& filter : _filters) filter->Visit(visitor);
}

HRESULT QOR3DFilterBagRep::GetGASFilterAttribute(QORGraphicAttributeSet& attributes) const {
  // The filter added last wins. Without one, the attributes stay as they were.
  const auto* const filter = FindFirst<QORVisGASInheritFilter>(_filters | std::views::reverse);
  return filter ? filter->GetGASFilterAttribute(attributes) : E_FAIL;
}

HRESULT QOR3DFilterBagRep::GetGASInheritFilterValue(int& value) const {
  const auto* const filter = FindFirst<QORVisGASInheritFilter>(_filters | std::views::reverse);
  if (!filter) return E_FAIL;
  int color, assembly;
  filter->GetColoInheritance(color);
  filter->GetASMInheritance(assembly);
  // Both inheritances are combined into one set of bits. The value is untouched on failure.
  value = color | assembly;
  return S_OK;
}

QOR3DFilterBagRep::ZModeFilterEnum QOR3DFilterBagRep::GetZModeFilterValue() const {
  const auto* const filter = FindFirst<QORVisZModeFilter>(_filters | std::views::reverse);
  if (!filter) return NoZModeFilter;
  int zMode;
  filter->GetZMode(zMode);
  return zMode ? ZModeOn : ZModeOff;
}

HRESULT QOR3DFilterBagRep::GetLayerFilter(unsigned char* hidden) const {
  // Here, as for the view mode below, the filter added first counts, unlike for attributes and Z
  // mode.
  const auto* const filter = FindFirst<QORVisLayerFilter>(_filters);
  if (!filter || !hidden) return E_FAIL;
  filter->GetLayerFilter(hidden);
  return S_OK;
}

HRESULT QOR3DFilterBagRep::GetRepViewModeInFilter(int& viewMode) const {
  const auto* const filter = FindFirst<QORVisRepViewModeFilter>(_filters);
  if (filter) filter->GetRepViewMode(viewMode);
  return filter ? S_OK : E_FAIL;
}

void QOR3DFilterBagRep::UpdateLayerFilter(const unsigned char* shown) {
  if (!shown) return;
  // Changes all layer filters, though GetLayerFilter reads only the first.
  for (const auto& filter : _filters) {
    if (auto* const layers = As<QORVisLayerFilter>(filter.get())) layers->UpdateLayerFilter(shown);
  }
}

void QOR3DFilterBagRep::ComputeBoundingElement(int show) {
  // The base class goes first, so the updates of the filters run once the bag's bounds have been
  // computed. A filter with nothing to update gives null.
  QOR3DBagRep::ComputeBoundingElement(show);
  for (const auto& filter : _filters) {
    const QORHolder<QORVisBeforeDrawData> update(filter->GiveUpdateData());
    if (update) update->Run();
  }
}

bool QOR3DFilterBagRep::MeasureContent(QORContent content) {
  return QOR3DBagRep::MeasureContent(GetMeasuredContent(content));
}

unsigned QOR3DFilterBagRep::GetSizeInBytes(int mode) {
  constexpr size_t PerFilter = 20;  // its pointer and its subscription
  // Three filters, for example, add 60 bytes to those of the bag.
  return QORSizeInBytes(mode, sizeof(QOR3DFilterBagRep), _filters.size() * PerFilter, 0,
                        [this](int m) { return QOR3DBagRep::GetSizeInBytes(m); });
}

void QOR3DFilterBagRep::PushFilters(QORRender& render) const {
  for (const auto& filter : _filters) render.PushFilter(filter.get());
}

void QOR3DFilterBagRep::PopFilters(QORRender& render) const {
  // The reverse of PushFilters, so the list must not change between the two calls.
  for (const auto& filter : _filters | std::views::reverse) render.PopFilter(filter.get());
}

void QOR3DFilterBagRep::DrawShading(QORRender& render, int inside) {
  // OkToDraw may change its copy. The children get both values: what the caller said, and what was
  // found for the bag.
  int wholeInside = inside;
  if (OkToDraw(render, &wholeInside) && !QORSGDrawShadingOverride(this, &render, wholeInside, nullptr))
    DrawChildren(render, inside, wholeInside);
}
