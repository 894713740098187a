#include "environment/QORVisInfiniteEnvironmentStack.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisualizationScheduler.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"
#include "environment/QORVisInfiniteEnvironmentOverload.h"
#include "materials/QORGraphicMaterial.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

using Env = QORVisInfiniteEnvironment;
using Data = QORVisInfiniteEnvironmentExtendedData;

QORHandler<Env> CreatePredefined(const char* name) {
  return QORHandler<Env>::Adopt(QORVisInfiniteEnvironmentFactory::Create(name));
}

// Environments are described with z upwards.
void TurnYUp(Data& data) {
  const auto turn = [](auto& v) { v = {v.x, v.z, -v.y}; };
  turn(data.Plane(0)._origin);
  turn(data.Plane(0)._normal);
  turn(data.Plane(0)._direction);
  for (const auto& light : data.Lights()) {
    if (light->_lampSwitch) turn(light->_direction);
  }
}

QORVisColorf ComputeAmbientLight(const Data& data, const QORVisColorf& background) {
  const QORVisGlobalIlluminationEnvData* const held = data.GlobalLighting().GetGIData();
  if (!held || !held->_activation) return {};
  const QORVisGlobalIlluminationEnvData& illumination = *held;
  if (!illumination._automaticColor) return QORVisColorf(illumination._color) * illumination._coef;
  float brightness = 0;
  for (const auto& light : data.Lights()) {
    const bool fromBelow = light->_lampSwitch && data.Plane(0)._normal * light->_direction >= 0;
    if (!fromBelow)
      brightness += QORVisColorf(light->_color).Luminance() * 0.5f * light->_kDiff * light->_intensity;
  }
  return (QORVisColorf(0.3f, 0.3f, 0.3f, 1) + background) * brightness * illumination._coef;
}

}  // namespace

QORVisInfiniteEnvironmentStack::QORVisInfiniteEnvironmentStack(QORSupport& support) : _support(support) {}

QORVisInfiniteEnvironmentStack::~QORVisInfiniteEnvironmentStack() {
  if (_current) _current->_stacks.Detach(this);
  for (QORVisInfiniteEnvironmentOverload* const overload : _overloads) overload->Detach(this);
}

QORVisInfiniteEnvironmentStack* QORVisInfiniteEnvironmentStack::Create(QORSupport* support) {
  return support ? new QORVisInfiniteEnvironmentStack(*support) : nullptr;
}

QORVisInfiniteEnvironmentStack* QORVisInfiniteEnvironmentStack::Create(
    QORSupport* support, const QORVisInfiniteEnvironmentStack* source, int withOverloads) {
  if (!support || !source) return nullptr;
  QORVisInfiniteEnvironmentStack* const stack = Create(support);
  if (source->_defaultGrid) stack->_defaultGrid = Environment::Adopt(source->_defaultGrid->Clone());
  stack->_showsDefaultGrid = source->_showsDefaultGrid;
  stack->_root = source->_root;
  stack->_pushed = source->_pushed;
  stack->_UpdateCurrentEnv();
  if (withOverloads) {
    for (QORVisInfiniteEnvironmentOverload* const overload : source->_overloads)
      stack->PushOverload(overload);
    stack->_orientation = source->_orientation;
  }
  stack->_governed = source->_governed;
  stack->_saved = source->_saved;
  stack->_SetModify();
  stack->Generate();
  return stack;
}

void QORVisInfiniteEnvironmentStack::Destroy(int supportLivesOn) {
  if (supportLivesOn) _RestorePropertiesOnSupport();
  delete this;
}

// What is shown.

void QORVisInfiniteEnvironmentStack::SetRoot(const QORString& name) {
  SetRoot(Environment::Adopt(Env::Create(name)));
}

void QORVisInfiniteEnvironmentStack::SetRoot(QORVisInfiniteEnvironment* environment) {
  _root = environment;
  _UpdateCurrentEnv();
}

void QORVisInfiniteEnvironmentStack::Push(const QORString& name) {
  Push(Environment::Adopt(Env::Create(name)));
}

void QORVisInfiniteEnvironmentStack::Push(QORVisInfiniteEnvironment* environment) {
  _pushed.push_back(environment ? Environment(environment) : CreatePredefined("Neutral"));
  _UpdateCurrentEnv();
}

void QORVisInfiniteEnvironmentStack::Pop() {
  if (!_pushed.empty()) _pushed.pop_back();
  _UpdateCurrentEnv();
}

void QORVisInfiniteEnvironmentStack::_UpdateCurrentEnv() {
  Env* candidate = _pushed.empty() ? _root : _pushed.back();
  if (!candidate && _showsDefaultGrid) candidate = _defaultGrid;
  if (candidate == _current) return;
  if (_current) _current->_stacks.Detach(this);
  _current = candidate;
  if (_current) _current->_stacks.Attach(this);
  _SetModify();
}

void QORVisInfiniteEnvironmentStack::PushOverload(QORVisInfiniteEnvironmentOverload* overload) {
  if (!overload) return;
  _overloads.emplace_back(overload);
  overload->Attach(this);
  if (overload->IsActivated()) _SetModify();
}

void QORVisInfiniteEnvironmentStack::PopOverload(QORVisInfiniteEnvironmentOverload* overload) {
  const auto found =
      overload ? std::find(_overloads.rbegin(), _overloads.rend(), overload) : _overloads.rbegin();
  if (found == _overloads.rend()) return;
  const QORHandler<QORVisInfiniteEnvironmentOverload> popped = *found;
  _overloads.erase(std::next(found).base());
  // It may have been pushed twice.
  if (std::find(_overloads.begin(), _overloads.end(), popped.Get()) == _overloads.end()) popped->Detach(this);
  if (popped->IsActivated()) _SetModify();
}

void QORVisInfiniteEnvironmentStack::SetWorldOrientation(QORVisWorldOrientation orientation) {
  if (std::exchange(_orientation, orientation) != orientation) _SetModify();
}

// Changes.

void QORVisInfiniteEnvironmentStack::SetModify(bool recomputeDeferredDraw) {
  _SetModify();
  if (recomputeDeferredDraw) _support.GetLetter().ComputeDeferredDraw();
}

void QORVisInfiniteEnvironmentStack::SetModifyViewpoint() {
  _Draw();
}

void QORVisInfiniteEnvironmentStack::_SetModify() {
  _modified = true;
  _support.GetLetter().InvalidAmbiance();
  _support.DispatchCallbacks(Env::AMBIANCE_MODIFED(), nullptr, &_support);
  _Draw();
}

void QORVisInfiniteEnvironmentStack::_Draw() {
  // Only the host knows its windows, which are supports.
  QORMetaClass* window = nullptr;
  HalvornToVisuFConnectTool::MetaObject_QORGraphicWindow(window);
  if (window && _support.GetMetaObject()->IsAKindOf(window))
    QORVisualizationScheduler::DrawRequest(reinterpret_cast<QORGraphicWindow*>(&_support));
}

const QORVisInfiniteEnvironment* QORVisInfiniteEnvironmentStack::Generate(int) {
  if (!std::exchange(_modified, false)) return _result;
  _result = MakeResult();
  _support.LockUpdatePassAlgoFlag();
  if (const unsigned governed = _ComputeOverloadFlags(); governed != _governed) {
    _RestorePropertiesOnSupport();
    _governed = governed;
    _SaveSupportProperties();
  }
  _ApplyPropertiesOnSupport();
  _support.UnlockUpdatePassAlgoFlag();
  _support.GetLetter().UpdateIntrospection();
  return _result;
}

QORVisInfiniteEnvironmentStack::Environment QORVisInfiniteEnvironmentStack::MakeResult() const {
  if (_overloads.empty() && _orientation != QORVisYUp) return _current;
  const Environment result = _current ? Environment::Adopt(_current->Clone()) : CreatePredefined("Neutral");
  if (_orientation == QORVisYUp) TurnYUp(*result->_data);
  for (const QORVisInfiniteEnvironmentOverload* const overload : _overloads)
    overload->ApplicateOverload(*result->_data);
  return result;
}

// Questions.

const QORVisInfiniteEnvironment* QORVisInfiniteEnvironmentStack::GetInfEnv(EType type) const {
  return type == Result    ? _result.Get()
         : type == Root    ? _root.Get()
         : type == Current ? _current.Get()
                           : nullptr;
}

QORString QORVisInfiniteEnvironmentStack::GetInfEnvName(EType type) const {
  const Env* const environment = GetInfEnv(type);
  return environment ? environment->GetID() : QORString();
}

QORVisInfiniteEnvironment* QORVisInfiniteEnvironmentStack::CloneCurrentEnvironment() {
  Generate();
  return _current ? _current->Clone() : nullptr;
}

unsigned QORVisInfiniteEnvironmentStack::IsActivated(EProperty property) {
  if (property == Env::Update) return IsUpdated();
  Generate();
  switch (property) {
    case Env::AnyEnvironment:
      return _current || !_overloads.empty();
    case Env::PushEnv:
      return static_cast<unsigned>(_pushed.size());
    case Env::Summary:
      if (!IsActivated(Env::AnyEnvironment)) return 0;
      return 1 | (IsActivated(Env::MirrorOnPlane) ? 2 : 0) | (IsActivated(Env::SSAO) ? 8 : 0) |
             IsActivated(Env::ShadowInterObjects) << 4;
    case Env::AutomaticPlanePosition:
    case Env::AutomaticPlaneSize:
      if (IsGroundUpdateLocked()) return 0;
      break;
    default:
      break;
  }
  if (_result) return _result->IsActivated(property);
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
      {"Update", Env::Update}};
  if (!property) return IsActivated(Env::AnyEnvironment);
  for (const auto& [name, value] : names) {
    if (name == property) return IsActivated(value);
  }
  return 0;
}

unsigned QORVisInfiniteEnvironmentStack::IsUpdated() const {
  return !_shadowsInvalid && _support.GetLetter().GetUpToDateFlag(QORSupportUpdateWatcher::Environment);
}

// The default grid.

QORVisInfiniteEnvironment& QORVisInfiniteEnvironmentStack::_CreateDefaultGridEnv() {
  if (!_defaultGrid) _defaultGrid = CreatePredefined("DefaultGrid");
  return *_defaultGrid;
}

void QORVisInfiniteEnvironmentStack::ActivateDefaultGrid(int on) {
  _CreateDefaultGridEnv();
  _showsDefaultGrid = on != 0;
  _UpdateCurrentEnv();
}

void QORVisInfiniteEnvironmentStack::ActivateDefaultGrid(int on, const QORMathDirectionf& normal,
                                                         const QORMathDirectionf& direction) {
  ActivateDefaultGrid(on);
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

void QORVisInfiniteEnvironmentStack::LockAutoGroundUpdate(int lock) {
  if (lock)
    ++_groundLocks;
  else if (_groundLocks > 0)
    --_groundLocks;
  if (IsGroundUpdateLocked()) return;
  if (_positionPending || _shadowsPending) _support.SetUpdateSpritesMapsFlag(1);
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
  _shadowsInvalid = true;
}

void QORVisInfiniteEnvironmentStack::InvalidClipping(const QORSupport& support, int count,
                                                     const float* points, const float* normals) {
  if (!_result || !_result->IsActivated(Env::Shadow)) return;
  QORMathPointf* heldPoints;
  QORMathDirectionf* heldNormals;
  const auto isHeld = [count](const float* values, const float* held) {
    return count == 0 || (values && std::equal(values, values + 3 * count, held));
  };
  if (count != support.GetClippingPlaneInfo(&heldPoints, &heldNormals) || !isHeld(points, &heldPoints->x) ||
      !isHeld(normals, &heldNormals->x))
    InvalidShadows();
}

// The settings of the support.

int QORVisInfiniteEnvironmentStack::SetAmbientActivation(unsigned on) {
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
  if (data.GetOverloadBg() == Data::MainColor) governed |= Background;
  return governed;
}

void QORVisInfiniteEnvironmentStack::_SaveSupportProperties() {
  if (_governed & AmbientLight) {
    _saved.ambientActivation = _support.IsAmbientActivated();
    // The support tells the colour only while the light is on.
    _recording = false;
    _support.SetAmbientActivation(1);
    _recording = true;
    _support.GetGlobalAmbientLight(&_saved.ambientLight[0], &_saved.ambientLight[1], &_saved.ambientLight[2]);
  }
  if (_governed & Lights) {
    _saved.material = _support.GetGraphicMaterial();
    _saved.shadowOn = _support.GetShadowOnFlag();
    _saved.shadowVersion = _support.GetShadowVersion();
  }
  if (_governed & Background)
    _support.GetBackgroundColor(&_saved.background[0], &_saved.background[1], &_saved.background[2]);
}

void QORVisInfiniteEnvironmentStack::_RestorePropertiesOnSupport() {
  const unsigned governed = std::exchange(_governed, 0);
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
  if (governed & Background)
    _support.SetBackgroundColor(own.background[0], own.background[1], own.background[2]);
}

void QORVisInfiniteEnvironmentStack::_ApplyPropertiesOnSupport() {
  if (!_governed) return;
  const Data& data = *_result->_data;
  _recording = false;
  if (_governed & Background) {
    const QORVisColorf color(data.GetOverloadBgColor());
    _support.SetBackgroundColor(color.Red(), color.Green(), color.Blue());
  }
  if (_governed & AmbientLight) {
    float red, green, blue;
    _support.GetBackgroundColor(&red, &green, &blue);
    const QORVisColorf light = ComputeAmbientLight(data, {red, green, blue, 1});
    _support.SetAmbientActivation(1);
    _support.SetGlobalAmbientLight(light.Red(), light.Green(), light.Blue());
  }
  if (_governed & Lights) {
    _support.SetGraphicMaterial(nullptr);
    if (_result->IsActivated(Env::ShadowInterObjects)) {
      _support.SetShadowOnFlag(1);
      _support.SetShadowVersion(QORVisEnvironmentShadowVersion);
    }
  }
  _recording = true;
}
