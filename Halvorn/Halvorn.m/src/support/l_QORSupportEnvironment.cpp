// What a support's letter knows of the environment. The support has no stack of them while it is built, and
// while it gets another.

#include <utility>

#include "System/QORCheck.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisEnvMapGenConfig.h"
#include "environment/QORVisAmbianceTranslator.h"
#include "environment/QORVisInfiniteEnvGroundOverload.h"
#include "environment/QORVisInfiniteEnvironmentStack.h"
#include "environment/QORVisStyle.h"
#include "support/QORSupport.h"
#include "support/QORSupportEnvironmentBinding.h"
#include "support/l_QORSupport.h"

using Stack = QORVisInfiniteEnvironmentStack;

// Generate is called here, where the two getters below only read what the stack holds. Code that
// needs an up-to-date result calls this first, sometimes only for that effect, as
// UpdateIntrospectionData does.
const QORVisInfiniteEnvironment* l_QORSupport::GetResultInfEnv() {
  return _support._environments ? _support._environments->Generate() : nullptr;
}

const QORVisInfiniteEnvironment* l_QORSupport::GetCurrentInfEnv() const {
  return _support._environments ? _support._environments->GetInfEnv(Stack::Current) : nullptr;
}

const QORVisInfiniteEnvironment* l_QORSupport::GetRootInfEnv() const {
  return _support._environments ? _support._environments->GetInfEnv(Stack::Root) : nullptr;
}

// Without a stack the arguments stay as they came, so the caller has to set found to false
// beforehand.
void l_QORSupport::ComputeResultGroundProperties(bool& found, QORMathPoint& origin, QORMathVector& normal,
                                                 float& radius) {
  if (_support._environments)
    _support._environments->ComputeGroundProperties(Stack::Result, found, origin, normal, radius);
}

void l_QORSupport::ComputeCurrentGroundProperties(bool& found, QORMathPoint& origin, QORMathVector& normal,
                                                  float& radius) {
  if (_support._environments)
    _support._environments->ComputeGroundProperties(Stack::Current, found, origin, normal, radius);
}

QORVisInfiniteEnvMainOverload* l_QORSupport::GenerateMainOverload() {
  return _support._environments ? _support._environments->GenerateMainOverload() : nullptr;
}

void l_QORSupport::SetGroundOverload(QORVisInfiniteEnvGroundOverload* overload) {
  _groundOverload = overload;
}

void l_QORSupport::SetStyle(const QORString& id) {
  // The handler adopts the new object and lets go of it when the method ends.
  const auto style = QORHandler<QORVisStyle>::Adopt(QORVisStyle::Create(id));
  QORVisEffectData effect;
  // An empty one stands for a name that nobody knows.
  if (style && FAILED(style->GetEffectData(0, effect)) && FAILED(QORVisStyle::IsPresentInSettings(id)))
    CheckFailure__("No style has this name", __FILE__, __LINE__, id.CastToCharPtr());
  SetStyle(style);
}

void l_QORSupport::SetStyle(QORVisStyle* style) {
  if (_support._environments) _support._environments->SetStyle(style);
}

const QORString& l_QORSupport::GetStyle() const {
  // The empty string is never destroyed, so the reference stays valid even for callers that run
  // while the process shuts down.
  static const QORString& none = *new QORString;
  return _support._environments ? _support._environments->GetStyle() : none;
}

void l_QORSupport::CloneInfiniteEnvironment(const QORSupport& source, unsigned withOverloads) {
  // Cloning a support onto itself would destroy the very stack that is to be copied.
  if (&source == &_support) return;
  // The pointer is cleared before the stack is destroyed, so code that Destroy calls back finds a
  // support without a stack instead of one that is half gone. The other methods here test for that
  // null.
  if (_support._environments) std::exchange(_support._environments, nullptr)->Destroy(1);
  _support._environments = Stack::Create(&_support, source._environments, withOverloads);
  // This flag mirrors the stack, so it is read again from the new one.
  _support._showsEnvironment = _support._environments->IsActivated(QORVisInfiniteEnvironment::Summary) != 0;
}

void l_QORSupport::SetWorldOrientation(QORVisWorldOrientation orientation) {
  if (_support._environments) _support._environments->SetWorldOrientation(orientation);
}

bool l_QORSupport::IsGroundUpdateLocked() const {
  return _support._environments && _support._environments->IsGroundUpdateLocked();
}

void l_QORSupport::InvalidAmbiance() {
  // Both the support and the ray tracer have to hear of it, since the tracer holds its own state
  // of the ambiance.
  _support.OnAmbianceModified();
  _rayTracer.InvalidAmbiance();
}

// The environment may be made of the colours of the support, and ray tracers get both as one ambiance.
void l_QORSupport::TellChange(QORSupportChange change) {
  struct Listeners {
    bool environment, ambiance, scene;
  };
  // The rows are indexed by the value of QORSupportChange, so they must keep its order, and a new
  // value needs a row of its own. Background, for example, makes the stack's result and the
  // tracer's ambiance invalid but leaves the geometry alone.
  static constexpr Listeners listeners[] = {
      {false, false, false},  // Drawing
      {true, true, false},    // Background
      {true, true, false},    // AmbientLight
      {false, false, true},   // Materials
  };
  // Set for every change, even for Drawing, whose row tells nobody else.
  SetUpdateSpritesMapsFlag(1);
  Stack* const stack = _support._environments;
  // While the stack applies its result it changes the support itself. Passing those changes on
  // would make the result invalid just as it is being applied.
  if (stack && stack->IsApplying()) return;
  const Listeners& concerned = listeners[static_cast<size_t>(change)];
  if (concerned.environment && stack) stack->InvalidResult();
  if (concerned.ambiance) _rayTracer.InvalidAmbiance();
  if (concerned.scene) _rayTracer.InvalidGeometry();
}

unsigned l_QORSupport::IsEnvironmentActivated(const char* property) const {
  return _support.IsEnvironmentActivated(property);
}

unsigned l_QORSupport::IsEnvironmentActivated(int property) const {
  // Braces convert the plain int to the enumeration without a cast; the number must be one of
  // Stack's properties. No stack means nothing is activated.
  return _support._environments ? _support._environments->IsActivated(Stack::EProperty{property}) : 0;
}

bool l_QORSupport::IsEnvironmentOverloaded(int property) const {
  return _support._environments &&
         _support._environments->IsOverloaded(QORVisInfiniteEnvironmentOverload::EProperty{property});
}

bool l_QORSupport::IsSSAOActivated() const {
  return IsEnvironmentActivated(QORVisInfiniteEnvironment::SSAO);
}

bool l_QORSupport::IsVoxelAOActivated() const {
  return IsEnvironmentActivated(QORVisInfiniteEnvironment::VoxelAO);
}

void l_QORSupport::GetBackgroundColor(QORVisColorf& color, bool afterModifiers) const {
  // The stack's colour wins if it has one. Otherwise the support writes its own into the first
  // three floats of color, and the alpha is set apart because that call gives only three.
  if (_support._environments && _support._environments->GetBackgroundColor(color, afterModifiers)) return;
  _support.GetBackgroundColor(color.RGBA(), color.RGBA() + 1, color.RGBA() + 2);
  color.SetAlpha(0);
}

void l_QORSupport::Filter(unsigned& depth, int on) {
  // Filters nest, and only the outermost pair matters: going from 0 to 1 or from 1 to 0 sets the
  // flag, going from 1 to 2 or back doesn't. Switching off at depth 0 does nothing, so the
  // unsigned depth can't wrap.
  if (on ? ++depth == 1 : depth > 0 && --depth == 0) SetUpdateSpritesMapsFlag(1);
}

void l_QORSupport::SetEnvMapGenConfig(QORVisEnvMapGenConfig* config) {
  _envMapGenConfig = config;
}

// Ambiances.

void l_QORSupport::SetAmbiance(QORVisAmbiance* ambiance, QORVisPostEffects* effects) {
  const auto environment =
      QORHandler<QORVisInfiniteEnvironment>::Adopt(QORVisInfiniteEnvironment::Create(ambiance, effects));
  // While an ambiance of the scene is shown, another one goes to the binding instead of replacing
  // what is on screen; RefreshFromScene calls Apply on the binding when the scene's ambiance ends.
  // The scene's own ambiance, or any without a binding, goes straight to the support.
  if (_sceneAmbiance && _sceneAmbiance->GetAmbiance() != ambiance)
    _sceneAmbiance->SetEnvironment(environment);
  else
    _support.SetInfiniteEnvironment(environment.Get());
}

// Copies the ambiance that the stack holds, or else one translated from the support if fallback
// allows it. E_FAIL comes only without a stack or when None forbids the translation; a translator
// that returns nothing leaves ambiance as the caller gave it, with S_OK.
HRESULT l_QORSupport::_GetAmbiance(QORVisAmbiance& ambiance, FallbackAmbiance::EType fallback,
                                   bool result) const {
  Stack* const stack = _support._environments;
  if (!stack) return E_FAIL;
  // The stack must be brought up to date before it is asked, or the copy could be of an outdated
  // ambiance.
  stack->Generate();
  if (const QORVisAmbiance* const held = stack->GetAmbiance(result ? Stack::Result : Stack::Current)) {
    ambiance = *held;
    // Identity and name are set after the assignment, so that the copy carries those of the
    // original whatever the assignment does with them.
    ambiance._SetID(held->GetID());
    ambiance._SetName(held->_GetName());
    return S_OK;
  }
  if (fallback == FallbackAmbiance::None) return E_FAIL;
  const auto translated = QORHandler<QORVisAmbiance>::Adopt(QORVisAmbianceTranslator::Generate(
      _support, fallback == FallbackAmbiance::TranslatedWithSameMaps, result));
  if (!translated) return S_OK;
  ambiance = *translated;
  const QORVisInfiniteEnvironment* const shown = stack->GetInfEnv(Stack::Current);
  ambiance._SetID(shown ? shown->GetID() : QORString("Basic"));
  return S_OK;
}

HRESULT l_QORSupport::GetResultPostEffects(QORVisPostEffects& effects, bool generate) const {
  // Works as _GetAmbiance does: Generate first, then the held effects, then a translation if
  // generate asks for one. Here too S_OK may leave effects untouched, when there is no
  // translation.
  if (!_support._environments) return E_FAIL;
  _support._environments->Generate();
  if (const QORVisPostEffects* const held = GetResultPostEffects()) {
    effects = *held;
    return S_OK;
  }
  if (!generate) return E_FAIL;
  if (const auto translated =
          QORHandler<QORVisPostEffects>::Adopt(QORVisAmbianceTranslator::GeneratePostEffects(_support, true)))
    effects = *translated;
  return S_OK;
}

// Doesn't call Generate itself, and the pointer may be null; callers that need the latest state
// generate first, as GetResultPostEffects with its copy does.
const QORVisAmbiance* l_QORSupport::GetResultAmbiance() const {
  return _support._environments ? _support._environments->GetAmbiance(Stack::Result) : nullptr;
}

const QORVisPostEffects* l_QORSupport::GetResultPostEffects() const {
  return _support._environments ? _support._environments->GetPostEffects(Stack::Result) : nullptr;
}
