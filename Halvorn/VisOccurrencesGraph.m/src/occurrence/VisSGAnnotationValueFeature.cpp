/*
 * Works out what the annotations that end at a node change there. Resolve picks a winner for each
 * contested property from the records, and InheritAnnoteValue joins the result with the effective
 * value of the nearest feature above. That one must be up to date first, so changes go down from
 * the top. The material id is fetched later, when GetAVMatId is called. The handler swaps the
 * records and leaves the branch below to a post-process.
 */
#include "occurrence/VisSGAnnotationValueFeature.h"

#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "occurrence/VisSGMaterialUpdateSubscriber.h"
#include "occurrence/VisSGOccurrenceObserver.h"

namespace {

using Own = VisSGAnnotationValueFeature;
using Value = QORVisAnnotationValue;
using enum Value::fAnnInheritanceMode;

// One record that has them is enough, and no mode counts.
constexpr Value::fAnnProp Switches[] = {Value::PropInvisibility, Value::PropNoPick};
// For these the inheritance mode decides between several records, and between a node and what is
// above it.
constexpr Value::fAnnProp Contested[] = {Value::PropRGB, Value::PropAlpha, Value::PropViewMode,
                                         Value::PropUncut, Value::PropMaterial};

Own::Mode ModeOf(const Value& value, Value::fAnnProp property) {
  // The cast, like the one in Take, needs both enums to number these properties alike.
  return value.GetInheritance(static_cast<Value::fAnnInheritanceProp>(property));
}

// A value can't be rid of its material application, so it takes each property once.
void Take(Value& value, const Value& source, Value::fAnnProp property, Own::Mode mode) {
  // Copies each of the listed parts, as a view mode is made up of six of them.
  const auto copy = [&](auto... parts) {
    (value.SetPropertyValue(parts, source.GetPropertyValue(parts)), ...);
  };
  value.OverloadProperty(property);
  value.SetInheritance(static_cast<Value::fAnnInheritanceProp>(property), mode);
  switch (property) {
    case Value::PropRGB:
      return copy(Value::ValueRGB);
    case Value::PropAlpha:
      return copy(Value::ValueAlpha);
    case Value::PropUncut:
      return copy(Value::ValueUncut);
    case Value::PropViewMode:
      return copy(Value::ViewMesh, Value::ViewEdge, Value::ViewWithoutWires, Value::ViewWithoutAxis,
                  Value::ViewWithoutPoints, Value::ViewWithoutOutline);
    // Of the contested properties only the material gets here. An application goes before a plain
    // material, which is copied when there is none.
    default:
      const QORMaterialApplication* const application = source.FindMaterialApplication();
      application ? void(value.SetMaterialApplication(*application))
                  : value.SetMaterial(source.GetMaterial());
  }
}

bool AreModes(Own::Mode a, Own::Mode b) {
  return std::max<unsigned>(a, b) <= Cancels;
}

}  // namespace

Own::VisSGAnnotationValueFeature(VisSGOccurrenceObserver& observer) : _observer(observer) {}

Own::~VisSGAnnotationValueFeature() {
  _observer.GetMaterialUpdateSubscriber()->ReleaseMat(_observer, _materialId);
}

HRESULT Own::UpdateNeededForSameAF(Mode current, Mode incoming, AnnoteValueUpdateEnum& update) {
  if (!AreModes(current, incoming)) return E_INVALIDARG;
  // A higher mode is taken over with the value. A lower one calls for a new resolve, since another
  // record may now win.
  update = incoming == current ? TakeValue : incoming > current ? TakeValueAndMode : ResolveAnew;
  return S_OK;
}

// Among those that yield the inner one wins, among the others the outer one.
HRESULT Own::UpdateNeededForDiffAFsOnDiffBags(Mode current, Mode incoming, unsigned currentDepth,
                                              unsigned incomingDepth, AnnoteValueUpdateEnum& update) {
  if (!AreModes(current, incoming)) return E_INVALIDARG;
  // Depth is the length of the path, so the greater one belongs to the outer bag. If both yield,
  // depth 2 beats depth 5; if both overrule, 5 beats 2. A yielding record loses to any other
  // whatever the depths, and between two that cancel the current one stays.
  const bool wins = current == Yields
                        ? incoming != Yields || incomingDepth < currentDepth
                        : incoming != Yields && (current == Overrules || incoming == Overrules) &&
                              incomingDepth > currentDepth;
  update = !wins ? NoUpdate : incoming == current ? TakeValueAndOwner : TakeAll;
  return S_OK;
}

// A later one counts as an inner one.
HRESULT Own::UpdateNeededForDiffAFsOnSameBag(Mode current, Mode incoming, unsigned currentPosition,
                                             unsigned incomingPosition, AnnoteValueUpdateEnum& update) {
  // The positions are swapped on purpose: a later record has the higher position, but must count
  // as the smaller depth.
  return UpdateNeededForDiffAFsOnDiffBags(current, incoming, incomingPosition, currentPosition, update);
}

auto Own::FindWinner(Value::fAnnProp property) const -> const AnnoteInfo* {
  const AnnoteInfo* winner = nullptr;
  for (const AnnoteInfo& record : _records) {
    if (!record.value.IsPropertyOverloaded(property)) continue;
    // Stands for the first record that overloads the property, which has no rival yet.
    AnnoteValueUpdateEnum update = TakeAll;
    if (winner) {
      const Mode current = ModeOf(winner->value, property), incoming = ModeOf(record.value, property);
      // Equal depth is taken for the same bag. The positions 0 and 1 merely say that the incoming
      // record comes later in the list. So of two that yield the later wins, and of two that
      // overrule the earlier.
      winner->depth == record.depth
          ? UpdateNeededForDiffAFsOnSameBag(current, incoming, 0, 1, update)
          : UpdateNeededForDiffAFsOnDiffBags(current, incoming, winner->depth, record.depth, update);
    }
    if (update != NoUpdate) winner = &record;
  }
  return winner;
}

void Own::Resolve() {
  // Built from nothing, since a property that is once overloaded in a value stays so.
  Value resolved;
  for (const Value::fAnnProp property : Switches) {
    if (std::ranges::any_of(
            _records, [=](const AnnoteInfo& record) { return record.value.IsPropertyOverloaded(property); }))
      resolved.OverloadProperty(property);
  }
  for (const Value::fAnnProp property : Contested) {
    if (const AnnoteInfo* const winner = FindWinner(property))
      Take(resolved, winner->value, property, ModeOf(winner->value, property));
  }
  _resolved = resolved;
  // The search starts at the father, so as not to find this feature itself.
  InheritAnnoteValue(VisSGOccurrenceNode::Nearest<Own>(GetHost() ? GetHost()->GetFather() : nullptr));
}

bool Own::InheritAnnoteValue(const Own* father) {
  // Refers to the father's value without a copy. The named empty value must live as long as the
  // reference.
  const Value none, &above = father ? father->_effective : none;
  Value effective;
  for (const Value::fAnnProp property : Switches) {
    if (_resolved.IsPropertyOverloaded(property) || above.IsPropertyOverloaded(property))
      effective.OverloadProperty(property);
  }
  for (const Value::fAnnProp property : Contested) {
    const bool hasOwn = _resolved.IsPropertyOverloaded(property);
    // A node's own value holds unless it yields to one from above. Red from above replaces a
    // yielding blue, but not an overruling one.
    if (above.IsPropertyOverloaded(property) && (!hasOwn || ModeOf(_resolved, property) == Yields)) {
      // The mode comes along, so that nodes further down meet the value as it was set above.
      Take(effective, above, property, ModeOf(above, property));
    } else if (hasOwn) {
      Take(effective, _resolved, property, ModeOf(_resolved, property));
    }
  }
  _effective = effective;
  // The id is not renewed here, as many changes may come before someone asks for it.
  _isMaterialStale = true;
  return father;
}

HRESULT Own::GetAnnoteValue(const QORVisAnnotation* annotation, Value& value) const {
  const auto record = std::ranges::find(_records, annotation, &AnnoteInfo::annotation);
  if (record == _records.end()) return E_FAIL;
  value = record->value;
  return S_OK;
}

uint32_t Own::GetAVMatId() {
  // Clears the mark and goes on only if something changed since the last call.
  if (!std::exchange(_isMaterialStale, false)) return _materialId;
  // A material whose mode cancels counts as none.
  const bool imposes = _effective.IsPropertyOverloaded(Value::PropMaterial) &&
                       ModeOf(_effective, Value::PropMaterial) != Cancels;
  const QORMaterialApplication* const application = imposes ? _effective.FindMaterialApplication() : nullptr;
  QORGraphicMaterial* const plain = imposes && !application ? _effective.GetMaterial() : nullptr;
  VisSGMaterialUpdateSubscriber& materials = *_observer.GetMaterialUpdateSubscriber();
  // The old reference is given back on each way out below, also when no new material follows.
  materials.ReleaseMat(_observer, std::exchange(_materialId, 0));
  if (!application && !plain) return 0;
  // A plain material is wrapped, so that both kinds are registered as an application.
  _application =
      (application ? *application : QORMaterialApplication(plain, 1, VisMaterialApplication::NoLayer))
          .GetVisuImpl();
  return _materialId = materials.AddRefMat(_observer, _application);
}

VisFilteringEnums Own::AddAnnoteInfo(const AnnoteInfo& info) {
  // A known annotation is updated in its place, so none is listed twice. Null comes back from here
  // as a bad argument.
  const VisFilteringEnums modified = ModifyAnnoteInfo(info.annotation, info.value);
  if (modified != VisFiltering_NotFound) return modified;
  _records.push_back(info);
  Resolve();
  return VisFiltering_PathAdded;
}

VisFilteringEnums Own::ModifyAnnoteInfo(const QORVisAnnotation* annotation, const Value& value) {
  if (!annotation) return VisFiltering_BadArgument;
  const auto record = std::ranges::find(_records, annotation, &AnnoteInfo::annotation);
  if (record == _records.end()) return VisFiltering_NotFound;
  // Spares the resolve, and with it a new material id, when nothing differs.
  if (record->value == value) return VisFiltering_Unchanged;
  record->value = value;
  Resolve();
  return VisFiltering_Changed;
}

VisFilteringEnums Own::RemoveAnnoteInfo(const QORVisAnnotation* annotation) {
  if (!annotation) return VisFiltering_BadArgument;
  if (!std::erase_if(_records, [=](const AnnoteInfo& record) { return record.annotation == annotation; }))
    return VisFiltering_NoChange;
  Resolve();
  // Tells the caller that the feature has no records left; it isn't erased here.
  return _records.empty() ? VisFiltering_LastPathRemoved : VisFiltering_PathRemoved;
}

void VisSGAnnotationValueHandler::SetRecords(Node& node, Own::Records records) {
  Own* feature = node.Own<VisSGAnnotationValueFeature>();
  // Equal means the same annotations, values and depths in the same order. The annotation
  // post-process calls this for each node it visits, so most of the saving is here.
  if (feature ? feature->_records == records : records.empty()) return;
  if (records.empty()) {
    EraseFeature(node);
  } else {
    // Added before Resolve, which finds the father through the host.
    if (!feature) node.AddFeature(feature = Own::Create(GetObserver(), GetObserver()));
    feature->_records = std::move(records);
    feature->Resolve();
  }
  node.SetFeatureStale(GetFeatureId(), true);
  node.SetDirtyUptoRoot(VisSGPostProcess_AnnotationValue);
}

bool VisSGAnnotationValueHandler::Refresh(Node& node) {
  // The records stay as they are; only the join with the value above is made anew.
  if (Own* const feature = node.Own<VisSGAnnotationValueFeature>())
    feature->InheritAnnoteValue(Node::Nearest<Own>(node.GetFather()));
  return true;
}
