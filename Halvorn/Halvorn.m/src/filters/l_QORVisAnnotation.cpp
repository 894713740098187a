/*
 * Holds annotated paths with their values and applies them while a render goes through the reps.
 * For each rep LeavesOut decides from its place among the paths and from the mode, then Enter
 * hands the value to the draw state of a culling or picking render, and Leave takes it back.
 * AddPath and RemovePath also remember what they changed, which Visit passes on to visitors that
 * ask for the last change.
 */
#include "filters/l_QORVisAnnotation.h"

#include "Engine/VisSGFilterVisitor.h"
#include "culling/QORCullingRender.h"
#include "filters/QORVisAnnotationDrawState.h"
#include "filters/QORVisPublisher.h"
#include "picking/QORPickingRender.h"

namespace {

using Value = QORVisAnnotationValue;

// From the reason of a plain annotation to the same by one that shows hidden reps.
constexpr int ToForceShow = int{VisFiltering_ForceShowInvisible} - VisFiltering_Invisible;

// The cast relies on AddPath, which adopts entries of this class.
Value& ValueOf(const QORVisPathEntry& entry) {
  return *static_cast<const QORVisAnnotationPath&>(entry).value;
}

QORCullingRender* AsCullingRender(QORRender& render) {
  return render.IsACullingRender() ? static_cast<QORCullingRender*>(&render) : nullptr;
}

// Null as well when a render calls itself a picking render but isn't of this class, so callers
// test the result.
QORPickingRender* AsPickingRender(QORRender& render) {
  return render.IsAPickingRender() ? dynamic_cast<QORPickingRender*>(&render) : nullptr;
}

}  // namespace

void QORVisAnnotationPath::Publish(QORVisPublisher& publisher) const {
  // Names and numbers are written in the order of the table. The material follows by itself
  // because its value is a pointer.
  const std::pair<const char*, unsigned> numbers[] = {
      {"rgb", value->IsPropertyOverloaded(Value::PropRGB)},
      {"rgbInh", value->GetInheritance(Value::InheritRGB)},
      {"rgbValue", value->GetPropertyValue(Value::ValueRGB)},
      {"alpha", value->IsPropertyOverloaded(Value::PropAlpha)},
      {"alphaInh", value->GetInheritance(Value::InheritAlpha)},
      {"alphaValue", value->GetPropertyValue(Value::ValueAlpha)},
      {"viewMode", value->IsPropertyOverloaded(Value::PropViewMode)},
      {"viewModeInh", value->GetInheritance(Value::InheritViewMode)},
      {"viewMesh", value->GetPropertyValue(Value::ViewMesh)},
      {"viewEdge", value->GetPropertyValue(Value::ViewEdge)},
      {"viewWithoutWires", value->GetPropertyValue(Value::ViewWithoutWires)},
      {"viewWithouAxis", value->GetPropertyValue(Value::ViewWithoutAxis)},
      {"viewWithoutPoints", value->GetPropertyValue(Value::ViewWithoutPoints)},
      {"viewWithoutOutline", value->GetPropertyValue(Value::ViewWithoutOutline)},
      {"invisibility", IsInvisible()},
      {"noPick", IsNotPickable()},
      {"uncut", value->IsPropertyOverloaded(Value::PropUncut)},
      {"uncutValue", value->GetPropertyValue(Value::ValueUncut)},
      {"uncutInh", value->GetInheritance(Value::InheritUncut)},
      {"material", value->IsPropertyOverloaded(Value::PropMaterial)}};
  publisher.PublishSection("QORVisAnnotationPath", [&] {
    for (const auto& [name, number] : numbers) publisher.PublishInt(name, static_cast<int>(number));
    publisher.PublishPointer("materialValue", value->GetMaterial());
    publisher.PublishInt("materialInh", value->GetInheritance(Value::InheritMaterial));
  });
}

// A path without an entry gets a new one. If it has one, the value is replaced and the entry stays
// as it is, and then the reps on the path are remembered for Visit.
VisFilteringEnums l_QORVisAnnotation::AddPath(QORPathElement& path, const Value& value) {
  // Emptied first, so that visitors don't get the reps of an earlier change when this call adds a
  // path.
  _modifiedReps.Empty();
  path.Flag = 1;
  QORVisPathModelNode* const node = MakeModelNode(path);
  if (node && !node->entry) {
    Adopt(*node, std::make_unique<QORVisAnnotationPath>(path, value));
    return VisFiltering_PathAdded;
  }
  if (node) ValueOf(*node->entry) = value;
  ResolveSoon();
  // The reps and the value are kept together or not at all: Visit takes an empty list to mean that
  // there is nothing to tell.
  if (node && SUCCEEDED(GetReps(*node->entry, _modifiedReps))) {
    _modifiedValue = value;
    path.Flag = 0;
  } else {
    _modifiedReps.Empty();
  }
  return VisFiltering_PathModified;
}

HRESULT l_QORVisAnnotation::RemovePath(QORPathElement& path) {
  // Dropped first, so that after a failed removal no earlier path passes for the removed one.
  _removedPath.reset();
  if (FAILED(l_QORVisPathFilter::RemovePath(path))) return E_FAIL;
  path.Flag = 1;
  // The entry is gone by now and the path belongs to the caller, so Visit needs a copy of its own
  // to find the reps. The flag is 1 only while the copy is made.
  _removedPath.reset(path.Clone());
  path.Flag = 0;
  return S_OK;
}

bool l_QORVisAnnotation::IsPathVisible(const QORPathElement& path) const {
  // One invisible entry along the path is enough to hide it.
  return SearchAlong(path, [](const QORVisPathEntry& entry) { return entry.IsInvisible(); }) != Found;
}

// Plain and force-show annotations tell the render the reason and leave out just what is marked.
// In the other modes what lies beside the paths may be left out too.
int l_QORVisAnnotation::LeavesOut(Place place, bool isBelowChosen, bool picks,
                                  VisFilteringEnums& reason) const {
  if (_mode == Mode::Plain || _mode == Mode::ForceShow) {
    // By place.
    constexpr VisFilteringEnums Reasons[] = {VisFiltering_BelowPaths,  VisFiltering_Root,
                                             VisFiltering_BesidePaths, VisFiltering_OnPath,
                                             VisFiltering_Annotated,   VisFiltering_Invisible};
    // For something that can't be picked the reason stays as the caller set it. With an annotation
    // that shows hidden reps, "annotated" becomes 11 + 15 = 26.
    if (place != NotPickable)
      reason = VisFilteringEnums(Reasons[place] + (_mode == Mode::ForceShow ? ToForceShow : 0));
  } else if (place == BesidePaths) {
    // What is below a chosen rep stays. The rest is left out when picking, and when drawing only
    // in the mode InvertInvisibilityNoPick.
    return !isBelowChosen && (picks || _mode == Mode::InvertInvisibilityNoPick);
  }
  return place == Invisible || place == NotPickable;
}

void l_QORVisAnnotation::Enter(QORRep& rep, const QORVisPathEntry* entry, QORRender& render,
                               std::vector<int>&) const {
  // Reps without an entry are entered too, with a null value, so that each Enter has its Leave.
  const Value* const value = entry ? &ValueOf(*entry) : nullptr;
  if (QORCullingRender* const culling = AsCullingRender(render))
    QORVisAnnotationDrawState::Enter(rep, value, *culling);
  else if (QORPickingRender* const pick = AsPickingRender(render))
    QORVisAnnotationDrawState::Enter(value, *pick);
}

void l_QORVisAnnotation::Leave(const QORVisPathEntry*, QORRender& render, std::vector<int>&) const {
  // Makes the same tests in the same order as Enter, so that the state is taken from the render
  // that got it. Other renders got nothing.
  if (QORCullingRender* const culling = AsCullingRender(render))
    QORVisAnnotationDrawState::Leave(*culling);
  else if (QORPickingRender* const pick = AsPickingRender(render))
    QORVisAnnotationDrawState::Leave(*pick);
}

HRESULT l_QORVisAnnotation::Publish(QORVisPublisher& publisher) {
  return publisher.PublishSection("QORVisAnnotation", [&] {
    publisher.PublishInt("annotationMode", _mode);
    PublishTrees(publisher, "QORVisAnnotationData", "QORVisAnnotationModelData");
  });
}

void l_QORVisAnnotation::Visit(VisSGFilterVisitor& visitor) const {
  switch (visitor.GetVisitType()) {
    case VisSGFilterVisitor::VisitAllPaths:
      for (const QORVisPathEntry* const entry : GetPaths().GetEntries()) VisitPath(visitor, *entry);
      break;
    case VisSGFilterVisitor::VisitAddedPath:
      // Relies on a new path being the last entry.
      if (const QORVisPathEntry* const entry = GetPaths().GetLast()) VisitPath(visitor, *entry);
      break;
    case VisSGFilterVisitor::VisitRemovedPath:
      // The value went with the entry, so the visitor gets a default one along with the reps.
      if (QORRepPath reps; _removedPath && SUCCEEDED(Resolve(*_removedPath, reps)))
        visitor.VisitPath(reps, Value());
      break;
    case VisSGFilterVisitor::VisitModifiedPath:
      if (_modifiedReps.Size() != 0) visitor.VisitPath(_modifiedReps, _modifiedValue);
      break;
  }
}

void l_QORVisAnnotation::VisitPath(VisSGFilterVisitor& visitor, const QORVisPathEntry& entry) const {
  QORRepPath reps;
  // Paths whose reps can't be found are passed over.
  if (SUCCEEDED(GetReps(entry, reps))) visitor.VisitPath(reps, ValueOf(entry));
}
