/*
 * Speeds up two things for a bag with many children. Removal looks up the child's place in a hash
 * and moves the last child into the gap; the places are hints, which Find checks against the list
 * before it trusts them. Drawing may go through a second bag of merged path elements, which
 * GetMergedBag owns and builds anew when the remembered child count differs from the present one.
 * Removals and SetInvalid set that count to -1, which no list size equals.
 */
#include "reps/QORSorted3DBagRep.h"

#include <algorithm>
#include <map>
#include <new>
#include <unordered_set>
#include <vector>

#include "System/QORGetEnv.h"
#include "System/QORHolder.h"
#include "graph/QORRepPath.h"
#include "occurrence/VisSGObservableStatus.h"
#include "render/QORRender.h"
#include "reps/QORVizBasePathElementRep.h"
#include "settings/QORVisualizationSettings.h"
#include "support/QORSupport.h"

QORImplementClass(QORSorted3DBagRep, QOR3DBagRep);

namespace {

constexpr int NotMerged = -1;

// Path elements that one can stand for.
class MergedElements {
 public:
  explicit MergedElements(QORVizBasePathElementRep& first) : _first(first) {}

  void Add(const QORRepPath& path) {
    for (int* const number : path.GetSubElementList()) {
      // Sub-elements are compared by number, not by pointer: paths with 3, 7 and then 7, 9 give 3,
      // 7, 9, and the second 7 is dropped.
      if (number && _known.insert(*number).second) _subElements.AppendItem(number);
    }
  }
  QORVizBasePathElementRep* MakeRep() const {
    // A copy of the path gets the collected sub-elements, so the path of the first element stays
    // as it was.
    const QORHolder<QORRepPath> path(new QORRepPath(_first.GetRepPath()));
    path->SetFastSubElementList(_subElements);
    auto* const rep = new QORVizBasePathElementRep(path.get(), 1);
    rep->SetGraphicAttributeSet(_first.GetRepGAS());
    rep->SetInheritanceMode(_first.GetInheritanceMode());
    rep->SetForMultiColorHighlight(_first.IsForMultiColorHighlight());
    rep->SetColorSlot(_first.GetMultiColorHighlightSlot());
    return rep;
  }

 private:
  QORVizBasePathElementRep& _first;
  list<int> _subElements;  // those of the paths
  std::unordered_set<int> _known;
};

// Equal for elements that show parts of the same place in the same way.
std::vector<uintptr_t> GetKey(QORVizBasePathElementRep& element) {
  const QORRepPath& path = element.GetRepPath();
  const QORGraphicAttributeSet& look = element.GetRepGAS();
  // Whole elements must not share a key with partial ones: merged with them, a whole element would
  // shrink to the sub-elements of the others.
  const auto isWhole = static_cast<uintptr_t>(!path.HasSubElement());
  std::vector<uintptr_t> key{reinterpret_cast<uintptr_t>(path.GetViewpoint()),
                             look.GetFirstWord(),
                             look.GetSecondWord(),
                             element.GetInheritanceMode(),
                             element.IsForMultiColorHighlight(),
                             static_cast<uintptr_t>(element.GetMultiColorHighlightSlot()),
                             static_cast<uintptr_t>(path.GetFurtive()),
                             isWhole};
  // The part before this has a fixed length, so paths of different lengths can't give equal keys.
  for (int i = 0; i < path.Size(); ++i) key.push_back(reinterpret_cast<uintptr_t>(path[i]));
  return key;
}

// Null for children of another kind, and for few.
QOR3DBagRep* Merge(const list<QORRep>& children) {
  constexpr int MaxPlainElements = 500;
  const auto isElement = [](const QORRep* child) {
    return child->GetMetaObject()->IsAKindOf(QORVizBasePathElementRep::MetaObject());
  };
  const auto hasSubElement = [](QORRep* child) {
    return static_cast<QORVizBasePathElementRep*>(child)->GetRepPath().HasSubElement() != 0;
  };
  // Both counts must exceed 500. Of 600 children with 100 whole ones, 500 have sub-elements, and
  // nothing is merged; with 99 whole ones it is. The kind is tested before hasSubElement runs, as
  // that casts without a check.
  if (children.Size() <= MaxPlainElements || !std::ranges::all_of(children, isElement) ||
      std::ranges::count_if(children, hasSubElement) <= MaxPlainElements)
    return nullptr;

  std::vector<MergedElements> merged;
  std::map<std::vector<uintptr_t>, size_t> places;
  for (QORRep* const child : children) {
    auto& element = static_cast<QORVizBasePathElementRep&>(*child);
    // The place offered is that of the element to be appended next, and it is stored only if the
    // key is new. Otherwise `place` leads to the earlier element with this key.
    const auto [place, isNew] = places.try_emplace(GetKey(element), merged.size());
    if (isNew) merged.emplace_back(element);
    merged[place->second].Add(element.GetRepPath());
  }
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  for (const MergedElements& elements : merged) bag->AddChildren(*elements.MakeRep());
  bag->SetInvalid();
  return bag;
}

}  // namespace

QORSorted3DBagRep* QORSorted3DBagRep::Create() {
  QORSorted3DBagRep* const bag = new QORSorted3DBagRep;
  if (bag) VisSGObservableStatus::SetObservable(*bag, 1);
  return bag;
}

QORSorted3DBagRep::~QORSorted3DBagRep() {
  if (_merged) _merged->Destroy();
}

HRESULT QORSorted3DBagRep::AddChild(QORRep* child) {
  // The count before the addition is the index that the appended child gets.
  const int place = _children.Size();
  const HRESULT result = QOR3DBagRep::AddChild(child);
  if (FAILED(result)) return E_FAIL;
  try {
    _places[child] = place;
  } catch (const std::bad_alloc&) {  // searches do without
  }
  return result;
}

int QORSorted3DBagRep::Find(QORRep* child) const {
  const auto place = _places.find(child);
  // A missing or outdated hint costs only a linear search, as the list itself decides.
  return place != _places.end() && _children[place->second] == child ? place->second : _children.Find(child);
}

void QORSorted3DBagRep::RemoveChildFromSortedSet(QORRep* child) {
  const int place = Find(child);
  if (!child || place < 0) return;
  const int last = _children.Size() - 1;
  // With A, B, C, D and B taken out, D gets place 1 and the list becomes A, D, C. If the child is
  // itself the last one, this writes its own entry again, so the erase has to come later.
  _places[_children[last]] = place;
  _children.Swap(place, last);
  _children.RemoveAt(last);
  _places.erase(child);
  // The count alone would miss a removal that is followed by an addition.
  _mergedCount = NotMerged;
  child->RemoveParent(this);
}

void QORSorted3DBagRep::RemoveChildAndInvalidate(QORRep* child) {
  const int count = _children.Size();
  RemoveChildFromSortedSet(child);
  if (_children.Size() < count) SetInvalid();
}

void QORSorted3DBagRep::UpdateSortedChildren() {
  // The variable is read at the first call only; changing it later has no effect.
  static const bool keepsOrder = QORGetEnv("DONTSORT_SORTED3DBAGREP") != nullptr;
  if (!keepsOrder && !std::ranges::is_sorted(_children)) {
    std::vector<QORRep*> order(_children.begin(), _children.end());
    std::ranges::sort(order);
    list<QORRep> sorted;
    // Sorting moves the children, so each hint is written anew with the index in the new list.
    for (QORRep* const child : order) _places[child] = sorted.AppendItem(child);
    _children = std::move(sorted);
  }
  SetInvalid();
}

void QORSorted3DBagRep::Empty() {
  _places.clear();
  QOR3DBagRep::Empty();
}

void QORSorted3DBagRep::Reset() {
  Empty();
  SetInvalid();
}

void QORSorted3DBagRep::SetInvalid() {
  _mergedCount = NotMerged;
  QOR3DBagRep::SetInvalid();
}

QOR3DBagRep* QORSorted3DBagRep::GetMergedBag() {
  // The first render to come builds the merged bag; others wait here and then find the count
  // equal.
  const std::lock_guard lock(_mutex);
  if (_mergedCount != _children.Size()) {
    if (_merged) _merged->Destroy();
    // The merged bag is drawn without this bag's matrix, so a bag that has one draws its own
    // children.
    _merged = GetMatrix() ? nullptr : Merge(_children);
    _mergedCount = _children.Size();
  }
  return _merged;
}

void QORSorted3DBagRep::DrawShading(QORRender& render, int inside) {
  const QORSupport* const support = render.GetSupport();
  const bool merges =
      (support && support->IsAdvancedHighlightActivated()) || QORGetNoZBufferSelectionMode() != 1;
  QOR3DBagRep* const merged = merges ? GetMergedBag() : nullptr;
  merged ? merged->DrawShading(render, inside) : QOR3DBagRep::DrawShading(render, inside);
}
