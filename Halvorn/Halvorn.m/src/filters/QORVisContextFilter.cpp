/*
 * Lets chosen paths below a filter override how their occurrences are shown: visibility, picking,
 * colour, transparency and view mode. The public class hands its work to a Letter, which keeps a
 * QORVisContextFilterPath with its value for the paths named through AddPath. During a traversal
 * LeavesOut decides whether a rep is skipped, Enter applies the value of the entry that was
 * reached and Leave takes it back, so the two must nest strictly and share one vector of saved
 * view modes. The methods that add, remove or empty paths end with NotifyChange, whether or not
 * they succeeded.
 */
#include "filters/QORVisContextFilter.h"

#include "System/QORCheck.h"
#include "filters/QORVisFilterAdapter.h"
#include "filters/QORVisPublisher.h"
#include "filters/l_QORVisPathFilter.h"
#include "graph/QORSupportTypes.h"
#include "render/QORRender.h"

namespace {

using Value = QORVisContextFilterValue;

constexpr int AllViewBits = ~0;

// The cast holds because AddPath adopts nothing but QORVisContextFilterPath entries.
const Value& ValueOf(const QORVisPathEntry& entry) {
  return static_cast<const QORVisContextFilterPath&>(entry).GetValue();
}

// Low intensity counts as an imposed colour even when the value has no colour of its own. A
// transparency alone gives only QORInheritAlpha.
int GetImpositions(const Value& value) {
  return (value.IsColorOverLoad() || value.IsLowIntensified() ? QORInheritColor : 0) |
         (value.IsTransparencyOverload() ? QORInheritAlpha : 0);
}

QORGraphicAttributeSet GetAttributes(const Value& value) {
  QORGraphicAttributeSet attributes;
  if (value.IsColorOverLoad() || value.IsTransparencyOverload()) {
    // After OverloadTransparency(128) alone the RGBA is 0x00000080, with colour bytes that nobody
    // chose. That does no harm, since GetImpositions then names only the alpha.
    attributes = {attributes.GetFirstWord(), value.GetColorRGBA()};
    attributes.SetColor(QORGraphicAttributeSet::RGBAColor);
    attributes.SetTransparentMode(value.GetTransparency() < 255);
  }
  // Has to follow the block above, which replaces the whole set and would lose this mode.
  attributes.SetLowlightMode(value.IsLowIntensified());
  return attributes;
}

class Letter : public l_QORVisPathFilter {
 public:
  Letter(QORVisContextFilterStrategy& strategy, unsigned negativeMode)
      : l_QORVisPathFilter(strategy, LastWins), negativeMode(negativeMode) {}

  void AddPath(const QORPathElement& path, Value value) {
    QORVisPathModelNode* const node = MakeModelNode(path);
    // Without a node there is nowhere to keep the value, and the path is dropped.
    if (!node) return;
    // A path named before keeps its entry and just gets the new value, so naming it twice leaves
    // one entry.
    if (!node->entry) Adopt(*node, std::make_unique<QORVisContextFilterPath>(path));
    ResolveSoon();
    // Changes only the local copy. Naming a path in negative mode means showing it, so an
    // invisible value would contradict the mode.
    if (negativeMode) value.SetInvisible(0);
    static_cast<QORVisContextFilterPath&>(*node->entry).SetValue(value);
  }
  using l_QORVisPathFilter::GetPending;
  using l_QORVisPathFilter::GetPendingCount;

  bool IsPathVisible(const QORPathElement& path) const {
    // In negative mode any entry ends the search, and only a path that leaves the tree is hidden.
    // Invisibility needn't be asked for, as AddPath has cleared it.
    if (negativeMode) return SearchAlong(path, [](const QORVisPathEntry&) { return true; }) != LeftTree;
    return SearchAlong(path, [](const QORVisPathEntry& entry) { return entry.IsInvisible(); }) != Found;
  }
  // One and the same entry must both overload the kind and show it. The first test is needed
  // because a kind that was never overloaded reads as displayed, and would count as made visible.
  // A null path gives E_FAIL.
  HRESULT IsMadeVisible(const QORPathElement* path, int (Value::*isOverloaded)() const,
                        unsigned (Value::*isShown)() const) const {
    const auto shows = [=](const QORVisPathEntry& entry) {
      return (ValueOf(entry).*isOverloaded)() && (ValueOf(entry).*isShown)();
    };
    return path && SearchAlong(*path, shows) == Found ? S_OK : E_FAIL;
  }

  HRESULT Publish(QORVisPublisher& publisher) override {
    return publisher.PublishSection("QORVisContextFilter", [&] {
      publisher.PublishInt("negativemode", static_cast<int>(negativeMode));
      PublishTrees(publisher, "QORVisContextFilterData", "QORVisContextFilterModelData");
    });
  }

  const unsigned negativeMode;

 private:
  int LeavesOut(Place place, bool isBelowChosen, bool, VisFilteringEnums& reason) const override {
    reason = VisFiltering_None;
    // Negative mode also drops what lies beside the named paths, but not what is below a chosen
    // rep: that belongs to the occurrence that was asked for.
    return place == Invisible || place == NotPickable ||
           (negativeMode && place == BesidePaths && !isBelowChosen);
  }
  bool HidesOthersFromVisitors() const override { return negativeMode != 0; }

  // Whatever its reps and those above it impose. Of two paths, one within the other, the outer one counts.
  void Impose(const Value& value, QORRender& render) const {
    QORImposedLook look;
    look.Add(GetAttributes(value), GetImpositions(value));
    // An imposed colour also holds QORInheritASMColor; an alpha alone does not.
    look.held = look.kinds | (look.kinds & QORInheritColor ? QORInheritASMColor : 0);
    // Kinds that the render already holds are masked out, which is how the outer path wins. If the
    // outer one holds the colour and this value imposes colour and alpha, only the alpha is newly
    // held here.
    render.OverruleAttributes(this, look.held & ~render.GetImposedLook().held, look);
  }

  // Saves the view mode of the render before each value.
  void Enter(QORRep&, const QORVisPathEntry* entry, QORRender& render,
             std::vector<int>& saved) const override {
    if (!entry) return;
    const Value& value = ValueOf(*entry);
    // Leave tests the same condition before it ends the overruling, so the two must be changed
    // together. The value must not change between the calls either, or they no longer match.
    if (render.IsACullingRender() && GetImpositions(value) != 0) Impose(value, render);
    if (!value.IsViewModeOverload()) return;
    // Pushed only for values that overload the view mode. Leave pops under the same test, which
    // keeps the vector balanced when paths nest.
    saved.push_back(render.ViewMode(AllViewBits));
    if (value.IsViewMeshOverload()) render.SetViewMode(QORViewFaces, value.GetViewMesh());
    if (value.IsViewEdgeOverload()) render.SetViewMode(QORViewEdges, value.GetViewEdge());
    // The render's flags for wires, axes and points say what is left out, so the value is
    // inverted: GetViewLine() of 0 switches QORViewWithoutWires on.
    if (value.IsViewLineOverload()) render.SetViewMode(QORViewWithoutWires, !value.GetViewLine());
    if (value.IsViewAxisOverload()) render.SetViewMode(QORViewWithoutAxes, !value.GetViewAxis());
    if (value.IsViewPointOverload()) render.SetViewMode(QORViewWithoutPoints, !value.GetViewPoint());
  }

  void Leave(const QORVisPathEntry* entry, QORRender& render, std::vector<int>& saved) const override {
    if (!entry) return;
    const Value& value = ValueOf(*entry);
    if (render.IsACullingRender() && GetImpositions(value) != 0) render.EndOverruling(this);
    if (!value.IsViewModeOverload()) return;
    // All bits are cleared first because the next call only switches bits on. With 5 saved and 6
    // current, setting alone would give 7 instead of 5.
    render.SetViewMode(AllViewBits, 0);
    render.SetViewMode(saved.back(), 1);
    saved.pop_back();
  }
};

}  // namespace

void QORVisContextFilterPath::Publish(QORVisPublisher& publisher) const {
  publisher.PublishSection("QORVisContextFilterPath", [&] {
    publisher.PublishInt("lowint", _value.IsLowIntensified());
    publisher.PublishInt("nopick", _value.IsNotPickable());
    publisher.PublishInt("invisible", _value.IsInvisible());
  });
}

QORVisContextFilter* QORVisContextFilter::Create(QORVisContextFilterStrategy* strategy,
                                                 unsigned negativeMode) {
  return strategy ? new QORVisContextFilter(*strategy, negativeMode) : nullptr;
}

QORVisContextFilter::QORVisContextFilter(QORVisContextFilterStrategy& strategy, unsigned negativeMode)
    : QORVisFilter(new Letter(strategy, negativeMode)) {
  ActivateAutomaticUpdate();
}

QORVisContextFilter::~QORVisContextFilter() = default;

void* QORVisContextFilter::operator new(size_t size) noexcept {
  // Reserves room for the adapter to IVisSGContextFilter, on which the cast in
  // GetIVisSGContextFilter relies. As the operator is noexcept, a null from it makes the new
  // expression skip the constructor and yield null.
  return VisSGAllocate<QORVisFilterAdapter<IVisSGContextFilter>>(size);
}

void QORVisContextFilter::operator delete(void* filter) {
  VisSGFree(filter);
}

HRESULT QORVisContextFilter::QueryInterface(const GUID& iid, void** out) {
  // The base class knows only the general filter interface, so the special identifier is exchanged
  // for that one; others pass unchanged.
  return QORVisFilter::QueryInterface(iid == IID_IVisSGContextFilter ? IID_IVisSGFilter : iid, out);
}

IVisSGContextFilter* QORVisContextFilter::GetIVisSGContextFilter() const {
  return static_cast<IVisSGContextFilter*>(GetInterface());
}

int QORVisContextFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

unsigned QORVisContextFilter::GetNegativeVisibilityMode() const {
  return GetLetterAs<Letter>().negativeMode;
}

HRESULT QORVisContextFilter::GetStrategy(QORVisContextFilterStrategy*& strategy) const {
  // The cast down holds because the constructor accepts no other kind of strategy.
  strategy = static_cast<QORVisContextFilterStrategy*>(GetLetterAs<Letter>().GetStrategy());
  return S_OK;
}

HRESULT QORVisContextFilter::AddPath(QORPathElement* path, const Value& value) {
  if (path) GetLetterAs<Letter>().AddPath(*path, value);
  NotifyChange();
  // The result tells only whether a path was given.
  return path ? S_OK : E_FAIL;
}

HRESULT QORVisContextFilter::RemovePath(QORPathElement* path) {
  const HRESULT result = path ? GetLetterAs<Letter>().RemovePath(*path) : E_FAIL;
  NotifyChange();
  return result;
}

void QORVisContextFilter::Empty() {
  GetLetterAs<Letter>().Clear();
  NotifyChange();
}

void QORVisContextFilter::Initialize() {
  GetLetterAs<Letter>().Initialize();
}

unsigned QORVisContextFilter::GetNumPaths() const {
  return static_cast<unsigned>(GetLetterAs<Letter>().GetPendingCount());
}

HRESULT QORVisContextFilter::GetPath(unsigned index, QORVisContextFilterPath*& path) const {
  // Valid indices run from 0 to GetNumPaths() - 1, and that count covers pending paths only, so
  // resolving them during a loop shifts or ends it. On failure the output stays untouched.
  if (!QORCheckTrue(index < GetNumPaths(), "Bad arguments")) return E_INVALIDARG;
  path = static_cast<QORVisContextFilterPath*>(GetLetterAs<Letter>().GetPending(index));
  return S_OK;
}

HRESULT QORVisContextFilter::IsPathVisible(QORPathElement* path) const {
  // A null path counts as visible, unlike in the three queries below, which answer E_FAIL for it.
  return !path || GetLetterAs<Letter>().IsPathVisible(*path) ? S_OK : E_FAIL;
}

HRESULT QORVisContextFilter::IsAxesMadeVisible(QORPathElement* path) const {
  return GetLetterAs<Letter>().IsMadeVisible(path, &Value::IsViewAxisOverload, &Value::GetViewAxis);
}

HRESULT QORVisContextFilter::IsPointsMadeVisible(QORPathElement* path) const {
  return GetLetterAs<Letter>().IsMadeVisible(path, &Value::IsViewPointOverload, &Value::GetViewPoint);
}

HRESULT QORVisContextFilter::IsWiresMadeVisible(QORPathElement* path) const {
  return GetLetterAs<Letter>().IsMadeVisible(path, &Value::IsViewLineOverload, &Value::GetViewLine);
}
