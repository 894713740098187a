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

struct Imposition {
  bool operator==(const Imposition&) const = default;

  int count = 0;  // of the reps that impose; the attributes are those of the first
  QORGraphicAttributeSet attributes{};
};

struct Material {
  bool operator==(const Material&) const = default;

  QORGraphicMaterial* material;
  const VisMaterialApplication* application;
  QORRep* owner;  // while there is one, reps can't set theirs
};

// All that annotations change in a render.
struct Look {
  Imposition color, asmColor, alpha;
  bool ignoresASMColor;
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
  Mode colorMode, alphaMode, viewMode, materialMode, uncutMode;
  const QORMaterialApplication* application;  // of the annotation whose material is in force
};

std::vector<Level>& Levels() {
  thread_local std::vector<Level> levels;
  return levels;
}

Look GetLook(const QORCullingRender& render) {
  const auto imposition = [](int count, const QORGraphicAttributeSet& attributes) {
    return count > 0 ? Imposition{count, attributes} : Imposition{};
  };
  return {imposition(render.ColorInheritance(), render.GetInheritedColor()),
          imposition(render.ASMColorInheritance(), render.GetInheritedASMColor()),
          imposition(render.AlphaInheritance(), render.GetImposedAlpha()),
          render.GetInheritAFColorMode() != 0,
          render.IsUncut(),
          render.ViewMode(AllViewBits),
          {render.GetCurrentMaterial(), render.GetCurrentVisMaterialApplication(),
           render.GetInheritedMaterialOwner()}};
}

// A render keeps the first imposition of a kind, so that one must end before another can begin.
void Replace(QORCullingRender& render, int flag, const Imposition& from, const Imposition& to) {
  if (from == to) return;
  for (int i = 0; i < from.count; ++i) render.InheritAttributes(&from.attributes, QOREndInheritance(flag));
  for (int i = 0; i < to.count; ++i) render.InheritAttributes(&to.attributes, flag);
}

void ChangeLook(QORCullingRender& render, const Look& from, const Look& to) {
  // The colour of an assembly comes into force only while no other is.
  const Imposition meanwhile = from.asmColor == to.asmColor ? from.color : Imposition{};
  Replace(render, QORInheritColor, from.color, meanwhile);
  render.SetInheritAFColorMode(0);
  Replace(render, QORInheritASMColor, from.asmColor, to.asmColor);
  render.SetInheritAFColorMode(to.ignoresASMColor);
  Replace(render, QORInheritColor, meanwhile, to.color);
  Replace(render, QORInheritAlpha, from.alpha, to.alpha);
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
  if (isNatural(level.colorMode)) level.natural.color = look.color, level.natural.asmColor = look.asmColor;
  if (isNatural(level.alphaMode)) level.natural.alpha = look.alpha;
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
void NoteImpositions(Look& natural, QORRep& rep) {
  const QORGraphicAttributeSet& attributes = rep.GetRepGAS();
  const bool isLowlighted = attributes.GetLowlightMode() && !attributes.GetHighlightMode();
  const unsigned flags = rep.GetInheritanceMode() | (isLowlighted ? QORInheritColor : 0);
  if (flags & QORInheritColor && natural.color.count == 0) natural.color = {1, attributes};
  if (flags & QORInheritASMColor && natural.asmColor.count == 0) natural.asmColor = {1, attributes};
  if (flags & QORInheritAlpha && natural.alpha.count == 0) natural.alpha = {1, attributes};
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

Imposition ImposeRGBA(uint32_t rgba) {
  QORGraphicAttributeSet attributes(QORGraphicAttributeSet().GetFirstWord(), rgba);
  attributes.SetColor(QORGraphicAttributeSet::RGBAColor);
  attributes.SetTransparentMode(attributes.GetAlpha() < 255);
  return {1, attributes};
}

void ApplyColor(Level& level, const Value& value, Look& look) {
  if (!Prevails(value, Value::InheritRGB, level.colorMode)) return;
  const bool cancels = level.colorMode == Value::Cancels;
  look.color =
      cancels ? level.natural.color : ImposeRGBA(value.GetPropertyValue(Value::ValueRGB) | Value::ValueAlpha);
  look.asmColor = cancels ? level.natural.asmColor : Imposition{};
  look.ignoresASMColor = !cancels;
}

void ApplyAlpha(Level& level, const Value& value, Look& look) {
  if (!Prevails(value, Value::InheritAlpha, level.alphaMode)) return;
  look.alpha = level.alphaMode == Value::Cancels ? level.natural.alpha
                                                 : ImposeRGBA(value.GetPropertyValue(Value::ValueAlpha));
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

void QORVisAnnotationDrawState::Enter(QORRep& rep, const Value* value, QORCullingRender& render) {
  std::vector<Level>& levels = Levels();
  const bool isFirst = levels.empty() || levels.back().render != &render;
  Level& level = levels.emplace_back(isFirst ? Level{} : levels.back());
  level.before = GetLook(render);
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
    ApplyColor(level, *value, look);
    ApplyAlpha(level, *value, look);
    ApplyViewMode(level, *value, look);
    ApplyMaterial(level, *value, rep, look);
    ApplyUncut(level.uncutMode, *value, look.isUncut);
    ChangeLook(render, level.before, look);
  }
  NoteImpositions(level.natural, rep);
}

void QORVisAnnotationDrawState::Leave(QORCullingRender& render) {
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
