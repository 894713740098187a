/*
 * Picks the environment a support shows, builds a modified result from it and writes the
 * background, ambient light, shadow and material settings that follow into the support. Pushes,
 * pops, overloads and style changes mark the result as stale and ask for a redraw. Generate then
 * builds it, saves the support's own settings when the set of governed ones changes, and applies
 * the new values. The setters of the support's values catch what is meant for the support while
 * the stack governs it, so that the latest wish can be put back later.
 */
#include "environment/QORVisInfiniteEnvironmentStack.h"

#include <algorithm>
#include <mutex>
#include <string_view>
#include <utility>

#include "System/QORMutex.h"
#include "ambiance/QORVisAmbiance.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORCullingRender.h"
#include "environment/QORVisInfiniteEnvFallbackOverload.h"
#include "environment/QORVisInfiniteEnvMainOverload.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"
#include "environment/QORVisStyle.h"
#include "graph/QORGraphicAttributeSet.h"
#include "graph/QORSGHelper.h"
#include "materials/QORGraphicMaterial.h"
#include "support/QORColorMap.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using Env = QORVisInfiniteEnvironment;
using Data = QORVisInfiniteEnvironmentExtendedData;

QORHandler<Env> CreatePredefined(const char* name) {
  return QORHandler<Env>::Adopt(QORVisInfiniteEnvironmentFactory::Create(name));
}

// Whether a support need not tell the two apart.
bool HaveEqualAmbiances(const Env* a, const Env* b) {
  // An absent environment or ambiance counts as different, so that a change from or to null brings
  // a new result. Post effects match when both are absent or both compare equal.
  if (!a || !b || !a->GetAmbiance() || !b->GetAmbiance() || *a->GetAmbiance() != *b->GetAmbiance())
    return false;
  const QORVisPostEffects *const first = a->GetPostEffects(), *const second = b->GetPostEffects();
  return first && second ? *first == *second : first == second;
}

// Folds the backgrounds in list order into a colour that begins as transparent black. One that has
// sky data gives its skyline colour in place of its own.
QORVisColorf BlendBackgrounds(const Data& data) {
  QORVisColorf color(0, 0, 0, 0);
  for (const auto& background : data.Backgrounds()) {
    const QORVisSkyEnvData* const sky = background->GetSkyData();
    color.AlphaBlend(sky ? sky->_skyLineCol : background->_color);
  }
  return color;
}

// The colour of the ground where it meets the sky.
QORVisColorf ComputeHorizon(const Data& data, const QORVisColorf& ambient) {
  const QORVisPlaneEnvData& plane = data.Plane(0);
  const QORVisColorf own = plane._colorBackgound;
  if (!plane._lightColorActivation) return own;
  QORVisColorf direct;
  for (const auto& light : data.Lights()) {
    // With unit vectors this is the cosine between the normal and the way back to the light. A
    // light straight above gives 1 and a factor of 1; a slope of 0.5 gives 1 - 0.5 * 0.5 = 0.75.
    // Lights level with the plane or below it add nothing.
    const float slope = -(plane._normal * light->_direction);
    if (slope > 0)
      direct +=
          QORVisColorf(light->_color) * (light->_kDiff * light->_intensity * (1 - (1 - slope) * (1 - slope)));
  }
  QORVisColorf lit = direct * own * plane._kDiff + ambient * plane._kAmb;
  // The sums above mix the alphas of the lights into the result, but the caller blends by alpha,
  // so the plane's own is put back.
  lit.SetAlpha(own.Alpha());
  return lit;
}

void GetGround(const QORVisAmbiance& ambiance, QORMathPoint& origin, QORMathVector& normal, float& radius) {
  QORVisAmbiance::Ground ground;
  QORVisAmbiance::BackgroundGeometry geometry;
  QORMathTransformation frame;
  ambiance.GetGround(ground);
  ambiance.GetBackgroundGeometry(geometry);
  ambiance.GetTransformation(frame);
  // The ground's height is added along z before the frame is applied: an origin of (0, 0, 0) and a
  // height of 2 give the frame's image of (0, 0, 2).
  origin = frame * (origin + QORMathVector(0, 0, ground.height));
  normal = frame * QORMathVector(0, 0, 1);
  // Without a background geometry the radius stays as the caller gave it.
  if (ambiance.GetBackgroundGeometryType()) radius = geometry.size;
}

QORVisColorf ComputeAmbientLight(const Data& data, const QORVisColorf& background) {
  const QORVisGlobalIlluminationEnvData* const held = data.GlobalLighting().GetGIData();
  if (!held || !held->_activation) return {};
  const QORVisGlobalIlluminationEnvData& illumination = *held;
  if (!illumination._automaticColor) return QORVisColorf(illumination._color) * illumination._coef;
  float brightness = 0;
  for (const auto& light : data.Lights()) {
    // A light with its lamp switch on is left out when it shines along the plane's normal or level
    // with the plane. With the switch off it counts whatever its direction.
    const bool fromBelow = light->_lampSwitch && data.Plane(0)._normal * light->_direction >= 0;
    if (!fromBelow)
      brightness += QORVisColorf(light->_color).Luminance() * 0.5f * light->_kDiff * light->_intensity;
  }
  // One light of luminance 1, with _kDiff 1 and intensity 0.8, gives a brightness of 0.4. Over a
  // black background and with a coefficient of 1, each colour channel becomes 0.3 * 0.4 = 0.12.
  return (QORVisColorf(0.3f, 0.3f, 0.3f, 1) + background) * brightness * illumination._coef;
}

}  // namespace

QORVisInfiniteEnvironmentStack::QORVisInfiniteEnvironmentStack(QORSupport& support) : _support(support) {}

// What is attached is reference counted and can outlive the stack, and its SetModify reaches the
// stacks it knows, so it has to forget this one.
QORVisInfiniteEnvironmentStack::~QORVisInfiniteEnvironmentStack() {
  if (_current) _current->Detach(this);
  for (QORVisInfiniteEnvironmentOverload* const overload : _overloads) overload->Detach(this);
  if (_mainOverload) _mainOverload->Detach(this);
  if (_style) _style->Detach(this);
}

QORVisInfiniteEnvironmentStack* QORVisInfiniteEnvironmentStack::Create(QORSupport* support) {
  return support ? new QORVisInfiniteEnvironmentStack(*support) : nullptr;
}

QORVisInfiniteEnvironmentStack* QORVisInfiniteEnvironmentStack::Create(
    QORSupport* support, const QORVisInfiniteEnvironmentStack* source, int withOverloads) {
  if (!support || !source) return nullptr;
  QORVisInfiniteEnvironmentStack* const stack = Create(support);
  // The grid is cloned because ActivateDefaultGrid and ModifyDefaultGrid write into its plane. The
  // root and the pushed environments are shared with the source.
  if (source->_defaultGrid) stack->_defaultGrid = Environment::Adopt(source->_defaultGrid->Clone());
  stack->_showsDefaultGrid = source->_showsDefaultGrid;
  stack->_root = source->_root;
  stack->_pushed = source->_pushed;
  stack->_UpdateCurrentEnv();
  if (withOverloads) {
    for (QORVisInfiniteEnvironmentOverload* const overload : source->_overloads)
      stack->PushOverload(overload);
    stack->_mainOverload = source->_mainOverload;
    if (stack->_mainOverload) stack->_mainOverload->Attach(stack);
  }
  stack->SetStyle(source->_style);
  // These have to be in place before Generate, which saves the support's settings only when the
  // governed set changes. With the same set, the source's saved values remain the ones to put
  // back.
  stack->_governed = source->_governed;
  stack->_saved = source->_saved;
  // If the source has no environment, overload or style, no step above has set _modified, and
  // Generate would return at once without a result being made.
  stack->_SetModify();
  stack->Generate();
  return stack;
}

void QORVisInfiniteEnvironmentStack::Destroy(int supportLivesOn) {
  // This has to come before the delete, as it needs both _saved and _governed.
  if (supportLivesOn) _RestorePropertiesOnSupport();
  delete this;
}

// What is shown.

void QORVisInfiniteEnvironmentStack::SetRoot(const QORString& name) {
  SetRoot(Environment::Adopt(Env::Create(name)));
}

void QORVisInfiniteEnvironmentStack::SetRoot(QORVisInfiniteEnvironment* environment) {
  if (environment == _root) return;
  // Compared before _root is replaced. With equal ambiances the current environment is exchanged,
  // but the result is kept and no redraw is asked for.
  const bool changed = !HaveEqualAmbiances(_root, environment);
  _root = environment;
  _UpdateCurrentEnv(changed);
}

void QORVisInfiniteEnvironmentStack::Push(const QORString& name) {
  Push(Environment::Adopt(Env::Create(name)));
}

void QORVisInfiniteEnvironmentStack::Push(QORVisInfiniteEnvironment* environment) {
  // Pop looks into each pushed environment without a null check, so null is replaced here. This
  // also covers a name for which no environment could be made.
  _pushed.push_back(environment ? Environment(environment) : _CreateNeutralEnv());
  _UpdateCurrentEnv();
}

void QORVisInfiniteEnvironmentStack::Pop() {
  if (!_pushed.empty()) _pushed.pop_back();
  _UpdateCurrentEnv();
}

void QORVisInfiniteEnvironmentStack::Pop(const QORVisInfiniteEnvironment* environment) {
  // The search runs from the last pushed backwards. Sharing the same ambiance object is enough for
  // a match, so a different environment around that ambiance is found as well.
  const auto found = std::find_if(_pushed.rbegin(), _pushed.rend(), [environment](const Env* pushed) {
    return pushed == environment ||
           (environment && environment->GetAmbiance() && pushed->GetAmbiance() == environment->GetAmbiance());
  });
  if (found == _pushed.rend()) return;
  // The base of a reverse iterator lies one place behind the element it names, hence the next.
  // With three entries and a match on the last, this erases index 2.
  _pushed.erase(std::next(found).base());
  _UpdateCurrentEnv();
}

QORVisInfiniteEnvironmentStack::Environment QORVisInfiniteEnvironmentStack::_CreateNeutralEnv() {
  return CreatePredefined("Neutral");
}

void QORVisInfiniteEnvironmentStack::_UpdateCurrentEnv(bool changed) {
  Env* candidate = _pushed.empty() ? _root : _pushed.back();
  if (!candidate && _showsDefaultGrid) candidate = _defaultGrid;
  // The root may be pushed as well, and then goes without the style.
  if (candidate == _current) return _style && changed ? _SetModify() : void();
  // _current holds a reference of its own, so an environment that was just popped or replaced is
  // still alive here. Detach has to come before the assignment, which may release it.
  if (_current) _current->Detach(this);
  _current = candidate;
  if (_current) _current->Attach(this);
  if (changed) _SetModify();
}

void QORVisInfiniteEnvironmentStack::PushOverload(QORVisInfiniteEnvironmentOverload* overload) {
  if (!overload) return;
  _overloads.emplace_back(overload);
  overload->Attach(this);
  // A deactivated overload joins the list without a redraw. As it is attached already, its later
  // activation reaches the stack through SetModify.
  if (overload->IsActivated()) _SetModify();
}

void QORVisInfiniteEnvironmentStack::PopOverload(QORVisInfiniteEnvironmentOverload* overload) {
  // On an empty list rbegin equals rend, so a null argument then falls out at the next check.
  const auto found =
      overload ? std::find(_overloads.rbegin(), _overloads.rend(), overload) : _overloads.rbegin();
  if (found == _overloads.rend()) return;
  // The list may hold the last reference, and the overload is still used after the erase.
  const QORHandler<QORVisInfiniteEnvironmentOverload> popped = *found;
  _overloads.erase(std::next(found).base());
  // It may have been pushed twice.
  if (std::find(_overloads.begin(), _overloads.end(), popped.Get()) == _overloads.end()) popped->Detach(this);
  if (popped->IsActivated()) _SetModify();
}

bool QORVisInfiniteEnvironmentStack::IsOverloaded(
    QORVisInfiniteEnvironmentOverload::EProperty property) const {
  // Only pushed overloads are asked, deactivated ones among them; the main overload and the style
  // are not.
  return std::ranges::any_of(_overloads,
                             [property](const auto& overload) { return overload->IsOverloaded(property); });
}

void QORVisInfiniteEnvironmentStack::SetStyle(QORVisStyle* style) {
  // Setting the same style again still tells the listeners and asks for a redraw, but the result
  // is not built anew.
  if (style == _style) return _SetModify(false);
  if (_style) _style->Detach(this);
  _style = style;
  if (_style) _style->Attach(this);
  _SetModify();
}

const QORString& QORVisInfiniteEnvironmentStack::GetStyle() const {
  // Allocated and never freed, so the returned reference stays valid even while statics are being
  // destroyed at exit.
  static const QORString& none = *new QORString;
  return _style ? _style->GetID() : none;
}

QORVisInfiniteEnvMainOverload* QORVisInfiniteEnvironmentStack::GenerateMainOverload() {
  if (!_mainOverload) {
    const auto made =
        QORHandler<QORVisInfiniteEnvMainOverload>::Adopt(QORVisInfiniteEnvMainOverload::Create());
    // Attached only afterwards, so whatever this reports through SetModify does not reach the
    // stack.
    made->UpdateGround(_support);
    _mainOverload = made;
    made->Attach(this);
  }
  // This reference belongs to the caller, who has to release it; the one in _mainOverload is
  // separate.
  _mainOverload->AddRef();
  return _mainOverload;
}

void QORVisInfiniteEnvironmentStack::SetWorldOrientation(QORVisWorldOrientation orientation) {
  // Only this orientation calls for a main overload; any other is passed on if there is one
  // already. The caller's reference is given up at once, since _mainOverload keeps the object.
  if (orientation == QORVisYUp) GenerateMainOverload()->Release();
  if (_mainOverload) _mainOverload->SetWorldOrientation(orientation);
}

// Changes.

void QORVisInfiniteEnvironmentStack::SetModify(bool recomputeDeferredDraw) {
  _SetModify();
  if (recomputeDeferredDraw) _support.GetLetter().ComputeDeferredDraw();
}

void QORVisInfiniteEnvironmentStack::SetModifyViewpoint() {
  _Draw();
}

void QORVisInfiniteEnvironmentStack::_SetModify(bool changed) {
  // Set before the callbacks and the draw request, so that a listener calling Generate gets a new
  // result and not the old one.
  if (changed) _modified = true;
  _support.GetLetter().InvalidAmbiance();
  _support.DispatchCallbacks(Env::AMBIANCE_MODIFED(), nullptr, &_support);
  _Draw();
}

void QORVisInfiniteEnvironmentStack::_Draw() {
  // Only the host knows its windows, which are supports.
  QORMetaClass* window = nullptr;
  HalvornToVisuFConnectTool::MetaObject_QORGraphicWindow(window);
  // A support that is no window gets no draw request, nor does any support while the window class
  // is unknown.
  if (window && _support.GetMetaObject()->IsAKindOf(window))
    QORVisualizationScheduler::DrawRequest(reinterpret_cast<QORGraphicWindow*>(&_support));
}

// Somebody may export the view that another thread is about to draw.
const QORVisInfiniteEnvironment* QORVisInfiniteEnvironmentStack::Generate(int) {
  const std::lock_guard lock(_generating);
  // The flag is cleared before the work begins. A change that arrives during the build sets it
  // again, and the next call builds once more.
  if (!_modified.exchange(false)) return _result;
  _result = MakeResult();
  if (_result) _result->InvalidSkyLighting();
  _support.LockUpdatePassAlgoFlag();
  // The order matters: the old set is restored with the old flags, and only then are the new flags
  // stored and the support read. Otherwise the values applied by the stack would be saved as the
  // support's own. Going from Background (4) to Background and Lights (6) gives the background
  // back first and then saves both.
  if (const unsigned governed = _ComputeOverloadFlags(); governed != _governed) {
    _RestorePropertiesOnSupport();
    _governed = governed;
    _SaveSupportProperties();
  }
  // Done even when the governed set is the same, because the colours may differ from those of the
  // last result.
  _ApplyPropertiesOnSupport();
  _support.UnlockUpdatePassAlgoFlag();
  _support.GetLetter().UpdateIntrospection();
  return _result;
}

// The current environment itself, unless something modifies it here, or others show it, too: they may draw at
// the same time, and both bring their result up to date.
QORVisInfiniteEnvironmentStack::Environment QORVisInfiniteEnvironmentStack::MakeResult() const {
  std::vector<QORVisInfiniteEnvironmentOverload*> overloads(_overloads.begin(), _overloads.end());
  // The main overload goes first, so that the pushed ones work on what it leaves behind.
  if (_mainOverload) overloads.insert(overloads.begin(), _mainOverload);
  const bool needsFallback = QORVisInfiniteEnvFallbackOverload::IsNeeded();
  if (overloads.empty() && !_style && !needsFallback && !(_current && _current->_stacks.AreSeveral())) {
    // Nothing modifies it here, so no clone is needed. Without a current environment the result is
    // null.
    if (_current) _current->Update();
    return _current;
  }
  // Overloads write into the result, so they get a clone. Without a current environment they start
  // from "Neutral".
  const Environment result = _current ? Environment::Adopt(_current->Clone()) : _CreateNeutralEnv();
  // The blocks are made from the ambiance, so all overloads finish this first pass, and the result
  // is updated, before the second pass begins.
  for (QORVisInfiniteEnvironmentOverload* const overload : overloads)
    result->ApplicateOverload(*overload, true);
  result->Update();
  // The style and the fallback take part in the second pass only, behind the other overloads, so
  // the fallback has the last word.
  if (_style && _pushed.empty()) overloads.push_back(_style);
  if (needsFallback) overloads.push_back(&QORVisInfiniteEnvFallbackOverload::Get());
  for (QORVisInfiniteEnvironmentOverload* const overload : overloads)
    result->ApplicateOverload(*overload, false);
  return result;
}

// Questions.

const QORVisInfiniteEnvironment* QORVisInfiniteEnvironmentStack::GetInfEnv(EType type) const {
  // This does not call Generate: the result is the one last built, which may be stale, or null
  // before the first.
  return type == Result    ? _result.Get()
         : type == Root    ? _root.Get()
         : type == Current ? _current.Get()
                           : nullptr;
}

const QORVisAmbiance* QORVisInfiniteEnvironmentStack::GetAmbiance(EType type) const {
  return GetInfEnv(type) ? GetInfEnv(type)->GetAmbiance() : nullptr;
}

const QORVisPostEffects* QORVisInfiniteEnvironmentStack::GetPostEffects(EType type) const {
  return GetInfEnv(type) ? GetInfEnv(type)->GetPostEffects() : nullptr;
}

int QORVisInfiniteEnvironmentStack::GetBackgroundColor(QORVisColorf& color, bool afterModifiers) const {
  // The caller's colour is left as it was in this case.
  if (!(_governed & Background)) return 0;
  color = afterModifiers ? _appliedBackground : _computedBackground;
  return 1;
}

QORString QORVisInfiniteEnvironmentStack::GetInfEnvName(EType type) const {
  const Env* const environment = GetInfEnv(type);
  return environment ? environment->GetID() : QORString();
}

QORVisInfiniteEnvironment* QORVisInfiniteEnvironmentStack::CloneCurrentEnvironment() {
  Generate();
  // Overloads and style go into _result, and into a clone at that, so this copy is free of them.
  return _current ? _current->Clone() : nullptr;
}

unsigned QORVisInfiniteEnvironmentStack::IsActivated(EProperty property) {
  // Answered before Generate, so that asking whether things are up to date does not itself bring
  // them up to date.
  if (property == Env::UpToDate) return IsUpdated();
  Generate();
  switch (property) {
    case Env::AnyEnvironment:
      return _current || !_overloads.empty();
    case Env::PushEnv:
      return static_cast<unsigned>(_pushed.size());
    case Env::Summary:
      if (!IsActivated(Env::AnyEnvironment)) return 0;
      // Packs the answers into bits: 1 for any environment, 2 for the mirror, 8 for SSAO, and the
      // value for shadows between objects from bit 4 up. A mirror with a shadow value of 1 gives 1
      // + 2 + 16 = 19.
      return 1 | (IsActivated(Env::MirrorOnPlane) ? 2 : 0) | (IsActivated(Env::SSAO) ? 8 : 0) |
             IsActivated(Env::ShadowInterObjects) << 4;
    case Env::AutomaticPlanePosition:
    case Env::AutomaticPlaneSize:
      // A locked ground does not follow the scene, so both automatic modes count as off whatever
      // the result says.
      if (IsGroundUpdateLocked()) return 0;
      break;
    default:
      break;
  }
  if (_result) return _result->IsActivated(property);
  // Without a result, the properties from DefaultBackground through DefaultGravity count as on.
  // This rests on the order of the enumerators: one inserted between them would join the range.
  return property >= Env::DefaultBackground && property <= Env::DefaultGravity;
}

unsigned QORVisInfiniteEnvironmentStack::IsActivated(const char* property) {
  static constexpr std::pair<std::string_view, EProperty> names[] = {
      {"PushEnv", Env::PushEnv},
      {"DefaultBackground", Env::DefaultBackground},
      {"DefaultLights", Env::DefaultLights},
      {"DefaultProjection", Env::DefaultProjection},
      {"DefaultGravity", Env::DefaultGravity},
      {"ShadowInterObjects", Env::ShadowInterObjects},
      {"ShadowOnPlane", Env::ShadowOnPlane},
      {"Shadow", Env::Shadow},
      {"Update", Env::UpToDate}};
  // Null asks for any environment at all. Names have to match exactly, case included, and an
  // unknown one gives 0.
  if (!property) return IsActivated(Env::AnyEnvironment);
  for (const auto& [name, value] : names) {
    if (name == property) return IsActivated(value);
  }
  return 0;
}

unsigned QORVisInfiniteEnvironmentStack::IsUpdated() const {
  const l_QORSupport& letter = _support.GetLetter();
  return letter.GetUpToDateFlag(QORSupportUpdateWatcher::Shadows) &&
         letter.GetUpToDateFlag(QORSupportUpdateWatcher::Environment);
}

// The default grid.

QORVisInfiniteEnvironment& QORVisInfiniteEnvironmentStack::_CreateDefaultGridEnv() {
  if (!_defaultGrid) _defaultGrid = CreatePredefined("DefaultGrid");
  return *_defaultGrid;
}

void QORVisInfiniteEnvironmentStack::ActivateDefaultGrid(int on) {
  // Made even when switching off, because the overload with a normal and a direction uses
  // _defaultGrid right after this call.
  _CreateDefaultGridEnv();
  _showsDefaultGrid = on != 0;
  _UpdateCurrentEnv();
}

void QORVisInfiniteEnvironmentStack::ActivateDefaultGrid(int on, const QORMathDirectionf& normal,
                                                         const QORMathDirectionf& direction) {
  ActivateDefaultGrid(on);
  // A copy is changed and handed back through SetPlane, so the fields not set here, such as origin
  // and radius, keep their values.
  QORVisPlaneEnvData plane = _defaultGrid->_data->Plane(0);
  plane._activation = on != 0;
  plane._normal = normal;
  plane._direction = direction;
  _defaultGrid->SetPlane(plane);
}

void QORVisInfiniteEnvironmentStack::ModifyDefaultGrid(int automatic, const QORMathPointf& origin,
                                                       float radius) {
  QORVisPlaneEnvData plane = _CreateDefaultGridEnv()._data->Plane(0);
  plane._positionMode =
      automatic ? QORVisPlaneEnvData::QORVisPositionAutomatic : QORVisPlaneEnvData::QORVisPositionManual;
  plane._origin = origin;
  plane._radius = radius;
  _defaultGrid->SetPlane(plane);
}

// The ground.

const QORVisInfiniteEnvironmentStack::SceneExtent& QORVisInfiniteEnvironmentStack::MeasureScene() {
  // Shadows may have the scene measured while the ground is locked.
  if (_scene && IsGroundUpdateLocked()) return *_scene;
  // Reached when the ground is not locked or nothing was measured yet; the new measure replaces
  // the one held.
  SceneExtent scene;
  _support.GetLetter().UpdateIntrospectionData();
  _support.GetLetter().GetBoundingBox(scene.min, scene.max);
  if (QOR3DViewpoint* const main = QORSGHelper::GetMain3DViewpoint(&_support)) {
    const std::lock_guard lock(QORCullingRender::GetCullingMutex());  // parts of linked files may come
    scene.sphere = main->GetBoundingSphere();
    // The box is that of the model, and the sphere that of the scaled world.
    const QORMathVector& scale = main->GetDrawnWorldScale();
    // A corner at (1, 2, 3) in a world scaled by (1, 1, 10) becomes (1, 2, 30). Without a main
    // viewpoint the box stays unscaled.
    for (QORMathPoint* const corner : {&scene.min, &scene.max})
      *corner = QORMathPoint(corner->x * scale.x, corner->y * scale.y, corner->z * scale.z);
  }
  return _scene.emplace(scene);
}

void QORVisInfiniteEnvironmentStack::ComputeGroundProperties(EType type, bool& found, QORMathPoint& origin,
                                                             QORMathVector& normal, float& radius) {
  found = false;
  Generate();
  // The handle keeps the environment alive if another thread's Generate replaces _result
  // meanwhile. When no ground is found, origin, normal and radius stay as the caller gave them.
  const Environment environment = const_cast<Env*>(GetInfEnv(type));
  if (!environment) return;
  if (const QORVisAmbiance* const ambiance = environment->GetAmbiance()) {
    found = ambiance->GetGroundType() != QORVisAmbiance::Ground::eNone;
    if (found) GetGround(*ambiance, origin, normal, radius);
    return;
  }
  const QORVisPlaneEnvExtendedData& plane = environment->Ground();
  found = plane.IsShown();
  if (!found) return;
  const SceneExtent& scene = MeasureScene();
  QORMathVector min, max, first, second;
  // The position is computed from the box filled in here, so the two calls cannot change places.
  plane.ComputeBoundingBox(min, max, QORMathVector(scene.min), QORMathVector(scene.max), scene.sphere);
  plane.ComputePosition(origin, normal, first, second, radius, min, max);
  radius *= environment->_data->GetGroundScale();
}

void QORVisInfiniteEnvironmentStack::LockAutoGroundUpdate(int lock) {
  // Measured before the count goes up, because once locked MeasureScene answers with the extent it
  // holds. A nested lock therefore keeps the extent of the first.
  if (lock && _result && _result->Ground().IsShown()) MeasureScene();  // where it is to stay
  if (lock)
    ++_groundLocks;
  else if (_groundLocks > 0)
    --_groundLocks;
  // After two locks and one unlock the count is 1, and the ground stays put. An unlock too many
  // leaves the count at 0.
  if (IsGroundUpdateLocked()) return;
  if (_positionPending || _shadowsPending) _support.SetUpdateSpritesMapsFlag(1);
  // The count is 0 by now, so the call reaches the support and does not set the pending flag
  // again.
  if (std::exchange(_positionPending, false)) InvalidPosition();
  if (std::exchange(_shadowsPending, false)) InvalidShadows();
  _Draw();
}

void QORVisInfiniteEnvironmentStack::InvalidPosition() {
  if (IsGroundUpdateLocked())
    _positionPending = true;
  else
    _support.GetLetter().ForceFlagToUpdate(QORSupportUpdateWatcher::Introspection);
}

void QORVisInfiniteEnvironmentStack::InvalidShadows() {
  if (IsGroundUpdateLocked()) {
    _shadowsPending = true;
    return;
  }
  _support.GetLetter().ForceFlagToUpdate(QORSupportUpdateWatcher::Shadows);
}

void QORVisInfiniteEnvironmentStack::InvalidClipping(const QORSupport& support, int count,
                                                     const float* points, const float* normals) {
  if (!_result || !_result->IsActivated(Env::Shadow)) return;
  QORMathPointf* heldPoints;
  QORMathDirectionf* heldNormals;
  // Compares three floats per plane, so 6 values for 2 planes. With a count of 0 nothing is read,
  // and a null array with a count above 0 counts as different.
  const auto isHeld = [count](const float* values, const float* held) {
    return count == 0 || (values && std::equal(values, values + 3 * count, held));
  };
  // The count is compared first: this call fills in the held pointers, and equal counts keep the
  // comparison within the held arrays.
  if (count != support.GetClippingPlaneInfo(&heldPoints, &heldNormals) || !isHeld(points, &heldPoints->x) ||
      !isHeld(normals, &heldNormals->x))
    InvalidShadows();
}

// The settings of the support.

int QORVisInfiniteEnvironmentStack::SetAmbientActivation(unsigned on) {
  // Overwrites the value saved when governing began, so that a later restore gives back the latest
  // wish.
  if (!Keeps(AmbientLight)) return 0;
  _saved.ambientActivation = on;
  return 1;
}

int QORVisInfiniteEnvironmentStack::SetGlobalAmbientLight(float red, float green, float blue) {
  if (!Keeps(AmbientLight)) return 0;
  std::ranges::copy(std::initializer_list{red, green, blue}, _saved.ambientLight);
  return 1;
}

int QORVisInfiniteEnvironmentStack::SetBackgroundColor(float red, float green, float blue) {
  if (!Keeps(Background)) return 0;
  std::ranges::copy(std::initializer_list{red, green, blue}, _saved.background);
  // An explicit colour ends the following of the user's setting, so the restore will set this
  // colour.
  _saved.hasBackground = true;
  return 1;
}

int QORVisInfiniteEnvironmentStack::SetShadowOnFlag(unsigned char on) {
  if (!Keeps(Lights)) return 0;
  _saved.shadowOn = on;
  return 1;
}

int QORVisInfiniteEnvironmentStack::SetShadowVersion(QORVisShadowVersion version) {
  if (!Keeps(Lights)) return 0;
  _saved.shadowVersion = version;
  return 1;
}

int QORVisInfiniteEnvironmentStack::SetSupportMaterial(QORGraphicMaterial* material) {
  if (!Keeps(Lights)) return 0;
  _saved.material = material;
  return 1;
}

unsigned QORVisInfiniteEnvironmentStack::_ComputeOverloadFlags() const {
  if (!_result) return 0;
  const Data& data = *_result->_data;
  unsigned governed = 0;
  if (data.GlobalLighting().GetOverloadGlobalIllumination()) governed |= AmbientLight;
  if (data.GetOverloadLights()) governed |= Lights;
  // A modifier alone is enough to govern the background, even where the environment leaves the
  // support's own in place, because the modified colour has to be written to the support.
  if (data.GetOverloadBg() != Data::SupportsBackground || data.BgColorModifierNum() > 0)
    governed |= Background;
  return governed;
}

void QORVisInfiniteEnvironmentStack::_SaveSupportProperties() {
  if (_governed & AmbientLight) {
    _saved.ambientActivation = _support.IsAmbientActivated();
    // The support tells the colour only while the light is on.
    _recording = false;
    // The support offers this value to the stack first. With recording on, it would be kept as the
    // support's own and overwrite the activation read just above.
    _support.SetAmbientActivation(1);
    _recording = true;
    _support.GetGlobalAmbientLight(&_saved.ambientLight[0], &_saved.ambientLight[1], &_saved.ambientLight[2]);
  }
  if (_governed & Lights) {
    _saved.material = _support.GetGraphicMaterial();
    _saved.shadowOn = _support.GetShadowOnFlag();
    _saved.shadowVersion = _support.GetShadowVersion();
  }
  if (_governed & Background) {
    // Remembers whether the colour was the support's own or followed the user's setting, so that
    // giving it back does not turn a followed setting into a fixed colour.
    _saved.hasBackground = !_support.GetColorMap()->FollowsSetting(QORColorBackground);
    _support.GetBackgroundColor(&_saved.background[0], &_saved.background[1], &_saved.background[2]);
  }
}

void QORVisInfiniteEnvironmentStack::_GiveBackgroundBack() {
  // Callers switch recording off first, or the colour would be caught by the stack again and never
  // reach the support.
  if (_saved.hasBackground)
    _support.SetBackgroundColor(_saved.background[0], _saved.background[1], _saved.background[2]);
  else
    _support.GetColorMap()->FollowSetting(QORColorBackground);
}

void QORVisInfiniteEnvironmentStack::_RestorePropertiesOnSupport() {
  // The flags are cleared at once, and the local copy says what has to be put back.
  const unsigned governed = std::exchange(_governed, 0);
  _recording = false;
  if (governed & Background) _GiveBackgroundBack();
  // Emptied only after the background was given back, which still reads _saved. The local copy
  // keeps the material alive until it is set again.
  const SupportProperties own = std::exchange(_saved, {});
  if (governed & AmbientLight) {
    _support.SetGlobalAmbientLight(own.ambientLight[0], own.ambientLight[1], own.ambientLight[2]);
    _support.SetAmbientActivation(own.ambientActivation);
  }
  if (governed & Lights) {
    _support.SetGraphicMaterial(own.material);
    _support.SetShadowOnFlag(own.shadowOn);
    _support.SetShadowVersion(own.shadowVersion);
  }
  _recording = true;
}

void QORVisInfiniteEnvironmentStack::_ApplyPropertiesOnSupport() {
  // Flags are set only where there is a result, so _result is not null beyond this line.
  if (!_governed) return;
  Data& data = *_result->_data;
  // The values set below are the stack's own. With recording on, they would be caught and stored
  // in _saved in place of the support's.
  _recording = false;
  const bool blends = data.GetOverloadBg() == Data::BlendedBackgrounds;
  QORVisColorf background, ambient;
  if (_governed & Background && blends) {
    background = BlendBackgrounds(data);
  } else if (_governed & Background && data.GetOverloadBg() == Data::MainColor) {
    background = data.GetOverloadBgColor();
  } else {
    // The support may still show the colour applied last time, and the modifiers would then pile
    // up: one that halves 0.8 would give 0.4 now and 0.2 at the next Generate. So the support's
    // own colour goes back before it is read.
    if (_governed & Background) _GiveBackgroundBack();
    float* const rgb = background.RGBA();
    _support.GetBackgroundColor(&rgb[0], &rgb[1], &rgb[2]);
  }

  if (_governed & AmbientLight) {
    // The automatic ambient colour takes in the background, and the horizon further down takes in
    // the ambient light, so the background comes first, then this, then the horizon.
    ambient = ComputeAmbientLight(data, background);
    _support.SetAmbientActivation(1);
    _support.SetGlobalAmbientLight(ambient.Red(), ambient.Green(), ambient.Blue());
  } else {
    _support.GetGlobalAmbientLight(&ambient.RGBA()[0], &ambient.RGBA()[1], &ambient.RGBA()[2]);
  }
  // Stored whether governed or not, so the result carries the ambient colour in force.
  data.GlobalLighting()._ambientColor = ambient;

  if (_governed & Background) {
    if (blends && data.Plane(0)._activation && data.Plane(0)._backgroundGeneration)
      background.AlphaBlend(ComputeHorizon(data, ambient));
    _computedBackground = background;
    // Each modifier works on what the one before it left, so their order counts. The colour from
    // before them was put aside above for GetBackgroundColor.
    for (unsigned i = 0; i < data.BgColorModifierNum(); ++i) data.BgColorModifier(i)->Apply(background);
    _appliedBackground = background;
    _support.SetBackgroundColor(background.Red(), background.Green(), background.Blue());
  }
  if (_governed & Lights) {
    // The support's own material waits in _saved until the lights are no longer governed.
    _support.SetGraphicMaterial(nullptr);
    if (_result->IsActivated(Env::ShadowInterObjects)) {
      _support.SetShadowOnFlag(1);
      _support.SetShadowVersion(QORVisEnvironmentShadowVersion);
    }
  }
  _recording = true;
}
