#pragma once

#include <vector>

#include "System/QORHandler.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "graph/QORSupportTypes.h"

class QORGraphicMaterial;
class QORSupport;
class QORVisInfiniteEnvironmentOverload;

// Decides which environment a support shows, and applies it. The current one is the last that was pushed,
// else the root, else the default grid; the result is that one with all overloads applied.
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
  void PushOverload(QORVisInfiniteEnvironmentOverload* overload);
  // Null for the last one.
  void PopOverload(QORVisInfiniteEnvironmentOverload* overload);
  void SetWorldOrientation(QORVisWorldOrientation orientation);

  // Changes take effect with the next Generate, which answers the result and costs nothing without any.
  void SetModify(bool recomputeDeferredDraw);
  void SetModifyViewpoint();
  const QORVisInfiniteEnvironment* Generate(int = 0);

  const QORVisInfiniteEnvironment* GetInfEnv(EType type) const;
  QORString GetInfEnvName(EType type) const;
  // With a reference for the caller.
  QORVisInfiniteEnvironment* CloneCurrentEnvironment();
  unsigned IsActivated(EProperty property);
  unsigned IsActivated(const char* property);
  unsigned IsUpdated() const;

  // The grid that is shown for want of an environment.
  void ActivateDefaultGrid(int on);
  void ActivateDefaultGrid(int on, const QORMathDirectionf& normal, const QORMathDirectionf& direction);
  void ModifyDefaultGrid(int automatic, const QORMathPointf& origin, float radius);
  int IsDefaultGridActivated() const { return _showsDefaultGrid; }

  // The ground and its shadows follow the scene, except while they are locked. Locks nest.
  void LockAutoGroundUpdate(int lock);
  bool IsGroundUpdateLocked() const { return _groundLocks > 0; }
  void InvalidPosition();
  void InvalidShadows();
  // Before the support takes these planes.
  void InvalidClipping(const QORSupport& support, int count, const float* points, const float* normals);

  // The support's own values. Non-zero: the stack keeps the value, and the support must not show it.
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
    float background[3] = {};
    unsigned char shadowOn = 0;
    QORVisShadowVersion shadowVersion = QORVisDefaultShadowVersion;
    QORHandler<QORGraphicMaterial> material;
  };

  explicit QORVisInfiniteEnvironmentStack(QORSupport& support);
  ~QORVisInfiniteEnvironmentStack();

  void _SetModify();
  void _Draw();
  void _UpdateCurrentEnv();
  QORVisInfiniteEnvironment& _CreateDefaultGridEnv();
  Environment MakeResult() const;

  bool Keeps(Governed property) const { return _recording && _governed & property; }
  unsigned _ComputeOverloadFlags() const;
  void _SaveSupportProperties();
  void _RestorePropertiesOnSupport();
  void _ApplyPropertiesOnSupport();

  QORSupport& _support;
  Environment _result;
  Environment _current;
  Environment _root;
  Environment _defaultGrid;
  std::vector<Environment> _pushed;
  std::vector<QORHandler<QORVisInfiniteEnvironmentOverload>> _overloads;
  QORVisWorldOrientation _orientation = QORVisZUp;
  bool _showsDefaultGrid = false;
  bool _modified = false;

  unsigned _groundLocks = 0;
  bool _positionPending = false;
  bool _shadowsPending = false;
  bool _shadowsInvalid = false;

  unsigned _governed = 0;
  SupportProperties _saved;
  bool _recording = true;  // off while the stack itself sets the support
};
