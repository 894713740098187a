#pragma once

#include "System/QORHandler.h"

class QORSupport;
class QORVisAmbiance;
class QORVisInfiniteEnvironment;

// While a support shows the ambiance of its scene, this keeps the environment that comes back afterwards.
class QORSupportEnvironmentBinding {
 public:
  enum Event : int { AmbianceEnds = 0 };

  QORSupportEnvironmentBinding(QORSupport& support, QORVisInfiniteEnvironment* environment);
  ~QORSupportEnvironmentBinding();

  // Costs nothing while the support shows it already. A root that the host has set since is kept for later.
  void Show(QORVisAmbiance& ambiance);
  const QORVisAmbiance* GetAmbiance() const { return _ambiance; }
  void SetEnvironment(QORVisInfiniteEnvironment* environment);
  // Gives the kept environment back to the support.
  void Apply() const;
  void OnNotification(Event event) const {
    if (event == AmbianceEnds && _ambiance) Apply();
  }

 private:
  QORSupport& _support;
  QORHandler<QORVisInfiniteEnvironment> _kept;
  QORHandler<QORVisAmbiance> _ambiance;
  QORHandler<QORVisInfiniteEnvironment> _shown;  // a predefined one doesn't hold its ambiance
};
