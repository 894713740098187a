#pragma once

#include "Math/QORMathPoint.h"
#include "environment/QORVisInfiniteEnvironmentOverload.h"

class QORSupport;

// Takes the ground away, or puts it at a place of the host's choice. A support has one; it counts once it is
// pushed.
class QOR_EXPORT QORVisInfiniteEnvGroundOverload : public QORVisInfiniteEnvironmentOverload {
  QORDeclareClass;

  enum EMode : int { Keep = 0, Remove = 1, Place = 2 };

  // The same for the main overload.
  struct Placement {
    void Apply(QORVisAmbiance& ambiance) const;
    void Apply(QORVisInfiniteEnvironmentExtendedData& data) const;
    // Takes origin and radius from the ground that the support shows.
    void Measure(QORSupport& support);

    EMode mode = Keep;
    QORMathPoint origin;
    float radius = 0;
  };

  // That of the support, with a reference for the caller. A new one starts where the ground is.
  static QORVisInfiniteEnvGroundOverload* Create(QORSupport& support);

  void SetMode(EMode mode) { _ground.mode = mode, SetModify(); }
  void SetOrigin(const QORMathPoint& origin) { _ground.origin = origin, SetModify(); }
  void SetRadius(float radius) { _ground.radius = radius, SetModify(); }
  // Back to where the ground would be without it.
  void Reset(QORSupport& support) { _ComputeFromSupport(support); }

 protected:
  QORVisInfiniteEnvGroundOverload() = default;
  ~QORVisInfiniteEnvGroundOverload() override;

  using QORVisInfiniteEnvironmentOverload::Overload;
  void Init(const QORVisAmbiance* ambiance, const QORVisInfiniteEnvironmentExtendedData&) override {
    _hasAmbiance = ambiance;
  }
  void Overload(QORVisAmbiance& ambiance) const override { _ground.Apply(ambiance); }
  void Overload(QORVisInfiniteEnvironmentExtendedData& data) const override;

 private:
  void _ComputeFromSupport(QORSupport& support);

  Placement _ground;
  bool _hasAmbiance = false;
};
