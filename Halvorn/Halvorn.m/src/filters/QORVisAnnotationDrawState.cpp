#include "filters/QORVisAnnotationDrawState.h"

#include <optional>
#include <vector>

#include "culling/QORCullingRender.h"
#include "filters/QORVisAnnotationValue.h"
#include "graph/QORRep.h"
#include "materials/QORMaterialApplication.h"
#include "picking/QORPickingRender.h"

namespace {

using Value = QORVisAnnotationValue;
using Mode = std::optional<Value::fAnnInheritanceMode>;  // none while no annotation overloads the property

constexpr int AllViewBits = ~0;

struct Material {
  bool operator==(const Material&) const = default;

  QORGraphicMaterial* material;
  const VisMaterialApplication* application;
  QORRep* owner;  // while there is one, reps can't set theirs
};

// What annotations change in a render beside its impositions.
struct Look {
  bool isUncut;
  int viewMode;
  Material material;
};

// One for each rep of the paths that the traversal is in.
struct Level {
  const QORCullingRender* render;
  Look before;
  Look natural;  // what the reps below would get without annotations
  int outerViewMode;
  bool hasViewModeOwner;
  bool imposes;  // colours or an alpha
  Mode colorMode, alphaMode, viewMode, materialMode, uncutMode;
  const QORMaterialApplication* application;  // of the annotation whose material is in force
};

std::vector<Level>& Levels() {
  thread_local std::vector<Level> levels;
  return levels;
}

Look GetLook(const QORCullingRender& render) {
  return {render.IsUncut(),
          render.ViewMode(AllViewBits),
          {render.GetCurrentMaterial(), render.GetCurrentVisMaterialApplication(),
           render.GetInheritedMaterialOwner()}};
}

void ChangeLook(QORCullingRender& render, const Look& from, const Look& to) {
  render.SetViewMode(AllViewBits, 0);
  render.SetViewMode(to.viewMode, 1);
  if (from.material != to.material) {
    render.SetInheritedMaterialOwner(nullptr);
    render.SetCurrentVisMaterialApplication(to.material.application);
    render.SetCurrentMaterial(to.material.material);
    render.SetInheritedMaterialOwner(to.material.owner);
  }
  if (from.isUncut != to.isUncut) render.SetUncutMode(to.isUncut);
}

// Where no annotation is in force, the render itself has the natural look.
void ReadNaturalLook(Level& level) {
  const auto isNatural = [](const Mode& mode) { return !mode || mode == Value::Cancels; };
  const Look& look = level.before;
  if (isNatural(level.viewMode)) level.natural.viewMode = look.viewMode;
  if (isNatural(level.viewMode) && isNatural(level.materialMode)) level.natural.material = look.material;
}

// The render takes a rep's view mode before the filters hear of the rep.
void NoteViewMode(Level& level, const QORRep& rep) {
  int needsRepModes = 0;
  const int own = level.hasViewModeOwner ? 0 : rep.ViewMode(QORViewRepBits, &needsRepModes);
  if (own == 0 || (needsRepModes && !(level.outerViewMode & QORViewRepModes))) return;
  level.hasViewModeOwner = true;
  if (!level.viewMode) return;
  level.natural.viewMode &= ~QORViewRepBits;
  level.natural.viewMode |= own == QORViewNothing ? 0 : own == QORViewPolygons ? int{QORViewFaces} : own;
}

// What the rep would hand down, did no annotation keep it from that.
void NoteMaterial(Look& natural, QORRep& rep) {
  if (!natural.material.material && rep.GetMaterialInheritance())
    natural.material.material = rep.GetGraphicMaterial();
}

// Whether the value decides the property from here on; `mode` is then its own.
bool Prevails(const Value& value, Value::fAnnInheritanceProp property, Mode& mode) {
  if (!value.IsPropertyOverloaded(Value::fAnnProp(property))) return false;
  if (mode && value.GetInheritance(property) == Value::Yields) return false;
  mode = value.GetInheritance(property);
  return true;
}

// Colours and alphas that no rep below can change; a value that cancels an annotation above leaves them to
// the reps again. Answers whether there is anything to end.
bool Impose(Level& level, const Value& value, QORCullingRender& render) {
  const QORImposedLook& natural = render.GetImpositions().GetNaturalLook();
  QORImposedLook look;
  int decided = QORInheritNothing;
  const auto decide = [&](int kinds, Value::fAnnInheritanceProp property, uint32_t rgba, Mode& mode) {
    if (!Prevails(value, property, mode)) return;
    auto attributes = QORGraphicAttributeSet::FromRGBA(rgba, QORTypeOverlay);
    attributes.SetTransparentMode(attributes.GetAlpha() < 255);
    QORImposedLook own;
    own.Add(attributes, kinds & ~QORInheritASMColor);
    own.held = kinds;
    look.Replace(kinds, mode == Value::Cancels ? natural : own);
    decided |= kinds;
  };
  decide(QORImposedLook::Colors, Value::InheritRGB, value.GetPropertyValue(Value::ValueRGB), level.colorMode);
  decide(QORInheritAlpha, Value::InheritAlpha, value.GetPropertyValue(Value::ValueAlpha), level.alphaMode);
  if (decided != 0) render.OverruleAttributes(&Levels(), decided, look, true);
  return decided != 0;
}

void ApplyViewMode(Level& level, const Value& value, Look& look) {
  if (!Prevails(value, Value::InheritViewMode, level.viewMode)) return;
  if (level.viewMode == Value::Cancels) {
    look.viewMode = level.natural.viewMode;
    if (!look.material.owner && look.viewMode & QORViewMaterials) look.material = level.natural.material;
    return;
  }
  const auto set = [&](int bit, bool on) { look.viewMode = on ? look.viewMode | bit : look.viewMode & ~bit; };
  // Plain faces have no material.
  if (value.GetPropertyValue(Value::ViewMesh) && look.viewMode & QORViewMaterials) {
    set(QORViewMaterials, false);
    if (!look.material.owner) look.material.material = nullptr;
  }
  set(QORViewFaces, value.GetPropertyValue(Value::ViewMesh));
  set(QORViewEdges, value.GetPropertyValue(Value::ViewEdge));
  set(QORViewWithoutWires, value.GetPropertyValue(Value::ViewWithoutWires));
  set(QORViewWithoutAxes, value.GetPropertyValue(Value::ViewWithoutAxis));
  set(QORViewWithoutPoints, value.GetPropertyValue(Value::ViewWithoutPoints));
  if (level.outerViewMode & QORViewOutlines)
    set(QORViewOutlines, !value.GetPropertyValue(Value::ViewWithoutOutline));
  set(QORViewRepModes, false);
}

// Of two applications that both yield, that of the lower layer wins, and then that of the higher inheritance.
bool Outranks(const Value& value, const Level& level) {
  const QORMaterialApplication* const own = value.FindMaterialApplication();
  return own && level.application && level.materialMode == Value::Yields &&
         value.IsPropertyOverloaded(Value::PropMaterial) && !level.application->IsAbove(*own);
}

void ApplyMaterial(Level& level, const Value& value, QORRep& rep, Look& look) {
  if (!Prevails(value, Value::InheritMaterial, level.materialMode) && !Outranks(value, level)) return;
  level.application = value.FindMaterialApplication();
  if (level.materialMode == Value::Cancels)
    look.material = level.natural.material;
  else if (level.application)
    look.material = {level.application->GetGraphicMaterial(), level.application->GetVisuImpl(), &rep};
  else
    look.material = {value.GetMaterial(), look.material.application, value.GetMaterial() ? &rep : nullptr};
}

void ApplyUncut(Mode& mode, const Value& value, bool& isUncut) {
  if (Prevails(value, Value::InheritUncut, mode))
    isUncut = value.GetPropertyValue(Value::ValueUncut) && mode != Value::Cancels;
}

struct PickedLevel {
  const QORPickingRender* render;
  bool wasUncut;
  Mode uncutMode;
};

std::vector<PickedLevel>& PickedLevels() {
  thread_local std::vector<PickedLevel> levels;
  return levels;
}

}  // namespace

void QORVisAnnotationDrawState::Begin(const QORRender& render) {
  const auto isOfRender = [&](const auto& level) { return level.render == &render; };
  std::erase_if(Levels(), isOfRender);
  std::erase_if(PickedLevels(), isOfRender);
}

void QORVisAnnotationDrawState::Enter(QORRep& rep, const Value* value, QORCullingRender& render) {
  std::vector<Level>& levels = Levels();
  const bool isFirst = levels.empty() || levels.back().render != &render;
  Level& level = levels.emplace_back(isFirst ? Level{} : levels.back());
  level.before = GetLook(render);
  level.imposes = false;
  if (isFirst) {
    // A filter may have forced a view mode on the render.
    const int old = render.GetOldViewMode();
    level.render = &render;
    level.hasViewModeOwner = old != 0 && (old | level.before.viewMode) & QORViewRepModes;
    level.outerViewMode = level.hasViewModeOwner ? old : level.before.viewMode;
  }
  ReadNaturalLook(level);
  NoteViewMode(level, rep);
  if (value) {
    Look look = level.before;
    level.imposes = Impose(level, *value, render);
    ApplyViewMode(level, *value, look);
    ApplyMaterial(level, *value, rep, look);
    ApplyUncut(level.uncutMode, *value, look.isUncut);
    ChangeLook(render, level.before, look);
  }
  NoteMaterial(level.natural, rep);
}

void QORVisAnnotationDrawState::Leave(QORCullingRender& render) {
  if (Levels().back().imposes) render.EndOverruling(&Levels());
  ChangeLook(render, GetLook(render), Levels().back().before);
  Levels().pop_back();
}

void QORVisAnnotationDrawState::Enter(const Value* value, QORPickingRender& render) {
  std::vector<PickedLevel>& levels = PickedLevels();
  const bool isFirst = levels.empty() || levels.back().render != &render;
  PickedLevel& level =
      levels.emplace_back(&render, render.IsUncut(), isFirst ? Mode() : levels.back().uncutMode);
  bool isUncut = level.wasUncut;
  if (value) ApplyUncut(level.uncutMode, *value, isUncut);
  render.SetUncutMode(isUncut);
}

void QORVisAnnotationDrawState::Leave(QORPickingRender& render) {
  render.SetUncutMode(PickedLevels().back().wasUncut);
  PickedLevels().pop_back();
}
