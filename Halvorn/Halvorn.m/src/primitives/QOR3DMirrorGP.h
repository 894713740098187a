#pragma once

#include "primitives/QOR3DPlanarFaceGP.h"

// The surface of a mirror, and how much its picture is blurred. In streams it is a planar face.
class QOR_EXPORT QOR3DMirrorGP : public QOR3DPlanarFaceGP {
  QORDeclareClass;

  using QOR3DPlanarFaceGP::QOR3DPlanarFaceGP;
  explicit QOR3DMirrorGP(const QOR3DPlanarFaceGP& surface) : QOR3DPlanarFaceGP(surface) {}

  void SetBlurring(float level, unsigned passCount) {
    _blurringLevel = level, _blurringPassCount = passCount;
  }
  float GetBlurringLevel() const { return _blurringLevel; }
  unsigned GetBlurringNumPass() const { return _blurringPassCount; }

  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;

 protected:
  ~QOR3DMirrorGP() override;

 private:
  float _blurringLevel = 0;
  unsigned _blurringPassCount = 1;
};
