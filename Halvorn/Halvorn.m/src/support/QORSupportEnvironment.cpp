// What surrounds the scene of a support: environments, the grid, and shadows.

#include <algorithm>
#include <vector>

#include "System/QORCheck.h"
#include "base/QORVisBaseEnv.h"
#include "drawing/QORGraphicsDriver.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"
#include "environment/QORVisInfiniteEnvironmentOverload.h"
#include "environment/QORVisInfiniteEnvironmentStack.h"
#include "environment/QORVisLightSourceManager.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

using Environment = QORVisInfiniteEnvironment;
using Stack = QORVisInfiniteEnvironmentStack;

// Without a manager, or with an empty list of lights, the answer is false. One light with its
// shadow flag set is enough.
bool HasShadowingLight(const QORSupport& support) {
  const QORVisLightSourceManager* const manager = QORVisLightSourceManager::Get();
  if (!manager) return false;
  std::vector<QOR3DLightSourceRep*> lights;
  manager->GetLightFromMain3DViewpoint(support, lights);
  return std::ranges::any_of(lights, &QOR3DLightSourceRep::GetShadowFlag);
}

// For a name that nobody knows, an empty environment darkens the view.
void ReportUnknown(const QORString& name) {
  using Environments = QORVisInfiniteEnvironmentFactory;
  // The temporary handler adopts the made environment and ends with the expression, so the probe
  // keeps only whether there was one.
  const auto isNull = [](Environment* made) { return !QORHandler<Environment>::Adopt(made); };
  // The order matters, as "Default" ends the test before anything is made. A report needs
  // Environment::Create to give an object while both the factory and the settings give none.
  if (name == "Default" || isNull(Environment::Create(name)) || !isNull(Environments::Create(name)) ||
      !isNull(Environment::CreateFromSettings(name)))
    return;
  CheckFailure__("No environment has this name", __FILE__, __LINE__, name.CastToCharPtr());
}

// A ground across an axis only needs the lowest point of the scene.
unsigned GetIntrospectionForGround(const Environment& environment) {
  // The whole box is the fallback, also for a tilted ground or one facing down an axis: (0, 0, 1)
  // asks for LowestZ, but (0, 0, -1) matches none of the tests and asks for SceneBox.
  if (!QORVisBaseEnv::IsAmbianceActivated(0)) return l_QORSupport::SceneBox;
  QORVisPlaneEnvData ground;
  environment.GetPlaneData(ground);
  const QORMathVectorf& normal = ground._normal;
  if (normal == QORMathVectorf(0, 0, 1)) return l_QORSupport::LowestZ;
  if (normal == QORMathVectorf(0, 1, 0)) return l_QORSupport::LowestY;
  if (normal == QORMathVectorf(1, 0, 0)) return l_QORSupport::LowestX;
  return l_QORSupport::SceneBox;
}

}  // namespace

// Environments.

void QORSupport::SetInfiniteEnvironment(const QORString& name) {
  // The outcome of this test is not used: an unknown name is set as the root all the same.
  ReportUnknown(name);
  if (_environments) _environments->SetRoot(name);
  UpdateInfiniteEnvironment();
}

void QORSupport::SetInfiniteEnvironment(QORVisInfiniteEnvironment* environment) {
  if (_environments) _environments->SetRoot(environment);
  UpdateInfiniteEnvironment();
}

void QORSupport::PushInfiniteEnvironment(const QORString& name) {
  ReportUnknown(name);
  if (_environments) _environments->Push(name);
  UpdateInfiniteEnvironment();
}

void QORSupport::PushInfiniteEnvironment(QORVisInfiniteEnvironment* environment) {
  if (_environments) _environments->Push(environment);
  UpdateInfiniteEnvironment();
}

void QORSupport::PopInfiniteEnvironment() {
  if (_environments) _environments->Pop();
  UpdateInfiniteEnvironment();
}

void QORSupport::PushOverloadInfiniteEnvironment(QORVisInfiniteEnvironmentOverload* overload) {
  if (_environments) _environments->PushOverload(overload);
  // An overload that is not activated leaves the view as it is, so the costly update is skipped. A
  // null one counts as a change.
  if (!overload || overload->IsActivated()) UpdateInfiniteEnvironment();
}

void QORSupport::PopOverloadInfiniteEnvironment(QORVisInfiniteEnvironmentOverload* overload) {
  // The stack may hold its last reference.
  const bool shows = !overload || overload->IsActivated();
  if (_environments) _environments->PopOverload(overload);
  if (shows) UpdateInfiniteEnvironment();
}

void QORSupport::CloneInfiniteEnvironment(const QORSupport& source) {
  _letter->CloneInfiniteEnvironment(source, 0);
}

// With update at 0 nothing is generated here, and the new state waits for the next
// UpdateInfiniteEnvironment. This lets a caller make several changes and pay for one update.
void QORSupport::InvalidInfiniteEnv(int update) {
  if (_environments) _environments->SetModify(false);
  if (update) UpdateInfiniteEnvironment();
}

// Setters of environments and of the grid end here. Generate has to come first, because
// _showsEnvironment, the clones in the slaves and the introspection are all taken from its result.
// The pass flag stays locked on this support, and on each slave during its cloning, until the
// dependent state is up to date.
void QORSupport::UpdateInfiniteEnvironment() {
  LockUpdatePassAlgoFlag();
  if (_environments) {
    _environments->Generate();
    _showsEnvironment = _environments->IsActivated(Environment::Summary) != 0;
    ForEachSlave([this](QORSupport& slave) {
      slave.LockUpdatePassAlgoFlag();
      slave.CloneInfiniteEnvironment(*this);
      slave.UnlockUpdatePassAlgoFlag();
    });
  }
  _letter->UpdateRaytracingProperties();
  _letter->UpdateIntrospection();
  _letter->ComputeDeferredDraw();
  UnlockUpdatePassAlgoFlag();
  SetUpdateSpritesMapsFlag(1);
}

QORVisInfiniteEnvironment* QORSupport::GetCloneOfInfiniteEnvironment() {
  return _environments ? _environments->CloneCurrentEnvironment() : nullptr;
}

QORString QORSupport::GetInfiniteEnvironmentRootName() const {
  return _environments ? _environments->GetInfEnvName(Stack::Current) : QORString();
}

unsigned QORSupport::IsEnvironmentActivated(const char* property) const {
  return _environments ? _environments->IsActivated(property) : 0;
}

void QORSupport::SetWorldOrientation(QORVisWorldOrientation orientation) {
  _settings.worldOrientation = orientation;
  _letter->SetWorldOrientation(orientation);
}

// The grid and the ground.

void QORSupport::ActivateGridPlane(int on, const QORMathDirectionf& normal,
                                   const QORMathDirectionf& direction) {
  if (_environments) _environments->ActivateDefaultGrid(on, normal, direction);
  UpdateInfiniteEnvironment();
}

void QORSupport::ModifyGridPlane(int automatic, const QORMathPointf& origin, float radius) {
  if (_environments) _environments->ModifyDefaultGrid(automatic, origin, radius);
  UpdateInfiniteEnvironment();
}

int QORSupport::IsGridPlaneActivated() const {
  return _environments && _environments->IsDefaultGridActivated();
}

// Only marks the position and shadows of the ground as out of date. Unlike the setters above, it
// does not generate the environment.
void QORSupport::UpdateInfiniteEnvGround() {
  if (!_environments) return;
  _environments->InvalidPosition();
  _environments->InvalidShadows();
}

void QORSupport::LockInfiniteEnvGroundUpdate(int lock) {
  if (!_environments) return;
  _environments->LockAutoGroundUpdate(lock);
  // An automatic ground needs no lowest point while it is locked, so the needs are worked out
  // again on locking and unlocking alike.
  _letter->UpdateIntrospection();
  ForEachSlave([lock](QORSupport& slave) { slave.LockInfiniteEnvGroundUpdate(lock); });
}

bool QORSupport::HasAutomaticGround() const {
  const Environment* const shown = _environments ? _environments->GetInfEnv(Stack::Result) : nullptr;
  // Asks the resulting environment, with the stack's overloads and grid taken into account by the
  // stack itself, and looks at plane 0 only. No result means no automatic ground.
  return shown && shown->GetExtendedData()->Plane(0).IsAutomaticPosition();
}

// Works out which measures of the scene the frames need, and whether they are needed during
// movement too. It reads the shadow state, both qualities and the environment, so a change to one
// of these has to be followed by a call.
void QORSupport::UpdateIntrospection() {
  const VisQualityData& still = _letter->GetCurrentQuality(true);
  const VisQualityData& moving = _letter->GetCurrentQuality(false);
  VisShadowsInfo shadows;
  _letter->GetShadowsInfo(shadows);
  const auto shows = [this](Environment::EProperty property) {
    return _showsEnvironment && _environments && _environments->IsActivated(property);
  };

  unsigned bits = 0;
  bool alsoWhileMoving = false;
  // There is one moving flag for all bits. If shadows between objects need SceneBox only at rest,
  // but a ground with normal (0, 0, 1) needs LowestZ while moving, both are requested with the
  // flag true.
  const auto need = [&](unsigned bit, bool whileMoving) {
    bits |= bit;
    alsoWhileMoving |= whileMoving;
  };
  // The still quality decides whether there is a need at all, and the moving one only whether it
  // lasts during movement. The lights are asked last, as that means collecting them.
  if (still.AllowInterObjShadow && shadows.fitsBoundingBox &&
      (_shadowOn || shows(Environment::ShadowInterObjects) || HasShadowingLight(*this)))
    need(l_QORSupport::SceneBox, moving.AllowInterObjShadow);
  if (still.AllowGroundShadow && still.UseBoundingBox && shows(Environment::ShadowOnPlane))
    need(l_QORSupport::SceneBox, moving.AllowGroundShadow);
  // A true answer from shows also proves that _environments is not null, which the dereference
  // below relies on.
  if (shows(Environment::AutomaticPlanePosition) && !_letter->IsGroundUpdateLocked()) {
    need(GetIntrospectionForGround(*_environments->GetInfEnv(Stack::Result)),
         !_letter->GetDynamicRenderingQuality().planeOff);
  }
  if (shows(Environment::ActiveVoxelAO)) need(l_QORSupport::SceneBox, true);
  // Called even when nothing is needed, with 0 and false, so that earlier needs do not linger.
  _letter->DefineIntrospection(bits, alsoWhileMoving);
}

// Shadows.

int QORSupport::IsShadowMappingPossible(QORVisShadowVersion version) {
  return GetShadowMappingAbilityFlag(version) != 0;
}

// An environment is asked first: the value that it shows tells nothing of the one that it keeps for us.
void QORSupport::SetShadowOnFlag(unsigned char on) {
  // Tests the version in use, so when the driver lacks it the call does nothing, even for
  // switching off.
  if (!IsShadowMappingPossible(_settings.shadowVersion)) return;
  // True from the stack means that the environment took the value, and _shadowOn then stays as it
  // was.
  if ((_environments && _environments->SetShadowOnFlag(on)) || on == _shadowOn) return;
  SetUpdatePassAlgoFlag(1);
  _shadowOn = on;
  if (!on) SetDefaultFxMaterial(nullptr);
  // Has to follow the assignment, since the introspection reads _shadowOn.
  _letter->UpdateIntrospection();
}

void QORSupport::SetShadowVersion(QORVisShadowVersion version) {
  if (!IsShadowMappingPossible(version)) return;
  if ((_environments && _environments->SetShadowVersion(version)) || version == _settings.shadowVersion)
    return;
  // Running shadows are stopped under the old version and started again under the new one.
  // Stopping clears _shadowOn, hence the copy. With shadows off, only the setting changes.
  const unsigned char on = _shadowOn;
  if (on) SetShadowOnFlag(0);
  _settings.shadowVersion = version;
  if (on) SetShadowOnFlag(on);
}

// A driver may have shadows in this version only, so it comes before they start.
void QORSupport::SetShadowMode(int mode) {
  if (mode == 0) SetShadowOnFlag(0);
  // Modes 1 to 3 become versions 0 to 2, so mode 2 gives version 1. Other values, 0 included,
  // select the default version. Mode 0 switches off first, which spares SetShadowVersion a
  // restart.
  SetShadowVersion(mode >= 1 && mode <= 3 ? QORVisShadowVersion{mode - 1} : QORVisDefaultShadowVersion);
  if (mode != 0) SetShadowOnFlag(1);
}

int QORSupport::GetShadowMode() const {
  const int version = _settings.shadowVersion;
  // Modes are versions plus one, as 0 stands for no shadows: version 2 reads as 3 while shadows
  // are on. A version outside 0 to 3 reads as 0 as well.
  return _shadowOn && version >= 0 && version <= 3 ? version + 1 : 0;
}

void QORSupport::GetShadowPolygonOffset(int& factor, int& units) const {
  factor = _settings.shadowPolygonOffset[0];
  units = _settings.shadowPolygonOffset[1];
}

void QORSupport::SetShadowBe(ShadowBe type) {
  VisShadowsInfo shadows;
  // The record is read, changed in one field and written back, so the other shadow settings
  // survive. UpdateIntrospection asks for the scene box for shadows between objects only when this
  // field is set.
  _letter->GetShadowsInfo(shadows);
  shadows.fitsBoundingBox = type == ShadowBeBox;
  _letter->SetShadowsInfo(shadows);
}

// The flag lives on the light itself and not in a list of this support. HasShadowingLight finds it
// there among the lights of the viewpoint.
void QORSupport::AddShadowingLight(QOR3DLightSourceRep* light) {
  if (light) light->SetShadowFlag(1);
}

void QORSupport::RemoveShadowingLight(QOR3DLightSourceRep* light) {
  if (light) light->SetShadowFlag(0);
}
