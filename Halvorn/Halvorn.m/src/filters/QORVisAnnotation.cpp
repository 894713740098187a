/*
 * Gives applications access to an annotation's paths, while the l_QORVisAnnotation letter stores
 * and resolves them. Methods that change the paths check their arguments, call the letter and
 * notify the bags' listeners. Adding and removing notify afterwards, with a type that depends on
 * the letter's result, whereas clearing notifies first.
 */
#include "filters/QORVisAnnotation.h"

#include "Engine/VisSGFilterVisitor.h"
#include "System/QORCheck.h"
#include "filters/QORFilterNotification.h"
#include "filters/QORVisFilterAdapter.h"
#include "filters/l_QORVisAnnotation.h"

namespace {

using Letter = l_QORVisAnnotation;

constexpr char BadArguments[] = "Bad arguments";

}  // namespace

HRESULT QORVisAnnotation::Create(QORVisAnnotation*& annotation, QORVisAnnotationStrategy* strategy,
                                 fAnnotationMode mode) {
  // A pointer that is already set would be overwritten and its annotation lost, so it is refused.
  // NoMode lies above ForceShow and is refused too.
  if (!QORCheckTrue(!annotation, BadArguments) || mode < Plain || mode > ForceShow) return E_INVALIDARG;
  if (!QORCheckPointer(strategy, "Bad Arguments")) return E_INVALIDARG;
  annotation = new QORVisAnnotation(*strategy, mode);
  // The class's operator new is noexcept, so a failed allocation yields null without running the
  // constructor.
  return QORCheckPointer(annotation, "Allocation failed") ? S_OK : E_OUTOFMEMORY;
}

HRESULT QORVisAnnotation::Create(QORVisAnnotation*& annotation, QOR3DFilterBagRep*,
                                 QORVisAnnotationStrategy* strategy, fAnnotationMode mode) {
  return Create(annotation, strategy, mode);
}

QORVisAnnotation::QORVisAnnotation(QORVisAnnotationStrategy& strategy, fAnnotationMode mode)
    : QORVisFilter(new Letter(strategy, mode)) {
  ActivateAutomaticUpdate();
}

QORVisAnnotation::~QORVisAnnotation() = default;

void* QORVisAnnotation::operator new(size_t size) noexcept {
  return VisSGAllocate<QORVisFilterAdapter<IVisSGAnnotation>>(size);
}

void QORVisAnnotation::operator delete(void* filter) {
  VisSGFree(filter);
}

HRESULT QORVisAnnotation::QueryInterface(const GUID& iid, void** out) {
  // The adapter from operator new is made for IVisSGAnnotation, so the general filter interface is
  // the same pointer. GetIVisSGAnnotation relies on this for its cast.
  return QORVisFilter::QueryInterface(iid == IID_IVisSGAnnotation ? IID_IVisSGFilter : iid, out);
}

IVisSGAnnotation* QORVisAnnotation::GetIVisSGAnnotation() const {
  return static_cast<IVisSGAnnotation*>(GetInterface());
}

int QORVisAnnotation::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

QORVisAnnotation::fAnnotationMode QORVisAnnotation::GetMode() const {
  return GetLetterAs<Letter>().GetMode();
}

HRESULT QORVisAnnotation::GetStrategy(QORVisAnnotationStrategy*& strategy) const {
  strategy = static_cast<QORVisAnnotationStrategy*>(GetLetterAs<Letter>().GetStrategy());
  return S_OK;
}

HRESULT QORVisAnnotation::AddPath(QORPathElement* path, const QORVisAnnotationValue& value) {
  if (!QORCheckPointer(path, BadArguments)) return E_INVALIDARG;
  // Anything but VisFiltering_PathAdded is reported as a modified path.
  const bool isNew = GetLetterAs<Letter>().AddPath(*path, value) == VisFiltering_PathAdded;
  SendFilterNotification(isNew ? QORFilterPathAdded : QORFilterPathModified);
  return S_OK;
}

HRESULT QORVisAnnotation::RemovePath(QORPathElement* path) {
  if (!QORCheckPointer(path, BadArguments)) return E_INVALIDARG;
  const HRESULT result = GetLetterAs<Letter>().RemovePath(*path);
  // A path that was not found changes nothing, so listeners hear nothing.
  if (SUCCEEDED(result)) SendFilterNotification(QORFilterPathRemoved);
  return result;
}

// Those who listen still find the paths that go.
void QORVisAnnotation::Clear() {
  SendFilterNotification(QORFilterCleared);
  GetLetterAs<Letter>().Clear();
}

void QORVisAnnotation::Initialize() {
  GetLetterAs<Letter>().Initialize();
}

unsigned QORVisAnnotation::GetNumPaths() const {
  return static_cast<unsigned>(GetLetterAs<Letter>().GetPaths().GetSize());
}

HRESULT QORVisAnnotation::GetPath(unsigned index, QORPathElement*& path,
                                  std::shared_ptr<QORVisAnnotationValue>& value) const {
  // Must come before the entry is fetched, as the array is indexed without a check of its own. On
  // failure both outputs stay as they were.
  if (!QORCheckTrue(index < GetNumPaths(), BadArguments)) return E_INVALIDARG;
  const auto& entry =
      static_cast<QORVisAnnotationPath&>(*GetLetterAs<Letter>().GetPaths().GetEntries()[index]);
  path = entry.GetPath().Clone();
  value = entry.value;
  return S_OK;
}

HRESULT QORVisAnnotation::IsPathVisible(QORPathElement* path) const {
  // The condition covers the whole "or", so a null path counts as visible.
  return !path || GetLetterAs<Letter>().IsPathVisible(*path) ? S_OK : E_FAIL;
}

bool QORVisAnnotation::ReachesInto(const QORRep& bag, const QORVisFiltersStack& stack) const {
  return GetLetterAs<Letter>().ReachesInto(bag, stack);
}

void QORVisAnnotation::Visit(VisSGFilterVisitor& visitor) const {
  const int type = visitor.GetVisitType();
  // Other kinds of visit treat the annotation like a plain filter.
  if (type == VisSGFilterVisitor::VisitFilters || type == VisSGFilterVisitor::VisitAnnotations)
    visitor.VisitAnnotation(*this);
  else
    QORVisFilter::Visit(visitor);
}
