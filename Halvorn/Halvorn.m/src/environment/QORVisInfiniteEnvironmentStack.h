#pragma once

#include <atomic>
#include <optional>
#include <vector>

#include "System/QORHandler.h"
#include "System/QORMutex.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "environment/QORVisInfiniteEnvironmentOverload.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "graph/QORSupportTypes.h"

class QORGraphicMaterial;
class QORSupport;
class QORVisInfiniteEnvMainOverload;
class QORVisStyle;

// Decides which environment a support shows, and applies it. The current one is the last that was pushed,
// else the root, else the default grid; the result is that one with all overloads applied: the
// main one, those that were pushed, the style and the fallback.
//
// While the result governs a setting of the support, the stack keeps the support's own value and puts it back
// afterwards. The support therefore offers every such value to the stack first.
class QOR_EXPORT QORVisInfiniteEnvironmentStack {
 public:
  enum EType : int { Result = 0, Root = 1, Current = 2 };
  using EProperty = QORVisInfiniteEnvironment::EProperty;

  // Null without a support, or without a source.
  static QORVisInfiniteEnvironmentStack* Create(QORSupport* support);
  static QORVisInfiniteEnvironmentStack* Create(QORSupport* support,
                                                const QORVisInfiniteEnvironmentStack* source,
                                                int withOverloads);
  // A support that lives on gets its own settings back.
  void Destroy(int supportLivesOn);
  QORVisInfiniteEnvironmentStack(const QORVisInfiniteEnvironmentStack&) = delete;
  QORVisInfiniteEnvironmentStack& operator=(const QORVisInfiniteEnvironmentStack&) = delete;

  // What is shown. The stack takes references of its own. To push none is to push "Neutral".
  void SetRoot(const QORString& name);
  void SetRoot(QORVisInfiniteEnvironment* environment);
  void Push(const QORString& name);
  void Push(QORVisInfiniteEnvironment* environment);
  void Pop();
  // The last one that is this one or has its ambiance.
  void Pop(const QORVisInfiniteEnvironment* environment);
  void PushOverload(QORVisInfiniteEnvironmentOverload* overload);
  // Null for the last one.
  void PopOverload(QORVisInfiniteEnvironmentOverload* overload);
  bool IsOverloaded(QORVisInfiniteEnvironmentOverload::EProperty property) const;
  // It rests while an environment is pushed.
  void SetStyle(QORVisStyle* style);
  const QORString& GetStyle() const;
  // There is one, made at the first call; with a reference for the caller.
  QORVisInfiniteEnvMainOverload* GenerateMainOverload();
  void SetWorldOrientation(QORVisWorldOrientation orientation);

  // Changes take effect with the next Generate, which answers the result and costs nothing without any. The
  // result may be made of colours of the support, whose change tells nobody else.
  void SetModify(bool recomputeDeferredDraw);
  void SetModifyViewpoint();
  void InvalidResult() { _modified = true; }
  const QORVisInfiniteEnvironment* Generate(int = 0);

  const QORVisInfiniteEnvironment* GetInfEnv(EType type) const;
  const QORVisAmbiance* GetAmbiance(EType type) const;
  const QORVisPostEffects* GetPostEffects(EType type) const;
  QORString GetInfEnvName(EType type) const;
  // With a reference for the caller.
  QORVisInfiniteEnvironment* CloneCurrentEnvironment();
  unsigned IsActivated(EProperty property);
  unsigned IsActivated(const char* property);
  unsigned IsUpdated() const;
  // 0 while the support shows its own.
  int GetBackgroundColor(QORVisColorf& color, bool afterModifiers) const;

  // The grid that is shown for want of an environment.
  void ActivateDefaultGrid(int on);
  void ActivateDefaultGrid(int on, const QORMathDirectionf& normal, const QORMathDirectionf& direction);
  void ModifyDefaultGrid(int automatic, const QORMathPointf& origin, float radius);
  int IsDefaultGridActivated() const { return _showsDefaultGrid; }

  // The ground and its shadows follow the scene, except while they are locked. Locks nest.
  // The origin of an ambiance's ground is moved from where the caller gives it.
  void ComputeGroundProperties(EType type, bool& found, QORMathPoint& origin, QORMathVector& normal,
                               float& radius);
  void LockAutoGroundUpdate(int lock);
  bool IsGroundUpdateLocked() const { return _groundLocks > 0; }
  void InvalidPosition();
  void InvalidShadows();
  // Before the support takes these planes.
  void InvalidClipping(const QORSupport& support, int count, const float* points, const float* normals);

  // The support's own values. Non-zero: the stack keeps the value, and the support must not show it. While
  // the stack itself sets the support, that is no news.
  bool IsApplying() const { return !_recording; }
  int SetAmbientActivation(unsigned on);
  int SetGlobalAmbientLight(float red, float green, float blue);
  int SetBackgroundColor(float red, float green, float blue);
  int SetShadowOnFlag(unsigned char on);
  int SetShadowVersion(QORVisShadowVersion version);
  int SetSupportMaterial(QORGraphicMaterial* material);

 private:
  using Environment = QORHandler<QORVisInfiniteEnvironment>;
  enum Governed : unsigned { AmbientLight = 1, Lights = 2, Background = 4 };

  // What the support would show by itself; only the governed values mean anything.
  struct SupportProperties {
    unsigned ambientActivation = 0;
    float ambientLight[3] = {};
    bool hasBackground = false;  // else it is the user's
    float background[3] = {};
    unsigned char shadowOn = 0;
    QORVisShadowVersion shadowVersion = QORVisDefaultShadowVersion;
    QORHandler<QORGraphicMaterial> material;
  };

  struct SceneExtent {
    QORMathPoint min, max;
    QOR3DBoundingSphere sphere;
  };

  explicit QORVisInfiniteEnvironmentStack(QORSupport& support);
  ~QORVisInfiniteEnvironmentStack();

  // Without a change the support only hears of it.
  void _SetModify(bool changed = true);
  void _Draw();
  void _UpdateCurrentEnv(bool changed = true);
  static Environment _CreateNeutralEnv();
  QORVisInfiniteEnvironment& _CreateDefaultGridEnv();
  Environment MakeResult() const;
  const SceneExtent& MeasureScene();

  bool Keeps(Governed property) const { return _recording && _governed & property; }
  unsigned _ComputeOverloadFlags() const;
  void _SaveSupportProperties();
  void _GiveBackgroundBack();
  void _RestorePropertiesOnSupport();
  void _ApplyPropertiesOnSupport();

  QORSupport& _support;
  Environment _result;
  Environment _current;
  Environment _root;
  Environment _defaultGrid;
  std::vector<Environment> _pushed;
  std::vector<QORHandler<QORVisInfiniteEnvironmentOverload>> _overloads;
  QORHandler<QORVisInfiniteEnvMainOverload> _mainOverload;
  QORHandler<QORVisStyle> _style;
  bool _showsDefaultGrid = false;
  std::atomic<bool> _modified = false;
  QORMutex _generating;

  unsigned _groundLocks = 0;
  std::optional<SceneExtent> _scene;  // what the ground was last placed by
  bool _positionPending = false;
  bool _shadowsPending = false;

  unsigned _governed = 0;
  SupportProperties _saved;
  QORVisColorf _computedBackground{1, 1, 1, 1},
      _appliedBackground{1, 1, 1, 1};  // before and after the modifiers
  bool _recording = true;              // off while the stack itself sets the support
};
