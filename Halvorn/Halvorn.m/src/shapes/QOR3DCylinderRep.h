#pragma once

#include "shapes/QOR3DTubeRep.h"

class QOR3DCylinderGP;

// A closed cylinder between the centres of its ends; from afar, its axis.
class QOR_EXPORT QOR3DCylinderRep : public QOR3DTubeRep {
  QORDeclareClass;

  static QOR3DCylinderRep* CreateRep();
  // The sag of the finest level may be null. Null for a radius that isn't positive, a negative sag and
  // numbers that aren't finite; Modify then leaves the rep as it was.
  static QOR3DCylinderRep* CreateRep(const QORMathPointf& base, const QORMathPointf& top, float radius,
                                     const float* sag);
  void Modify(const QORMathPointf& base, const QORMathPointf& top, float radius, const float* sag);

  // The finest level; null for an empty rep.
  QOR3DCylinderGP* GeomCylinder() const;
  QORGraphicPrimitive* GetGeomElement(int index) override { return index == 0 ? _levels[0] : nullptr; }
  unsigned GetSizeInBytes(int mode) override { return GetSizeOfLevels(mode, sizeof *this); }

 protected:
  QOR3DCylinderRep() = default;
  QOR3DCylinderRep(const QORMathPointf& base, const QORMathPointf& top, float radius, const float* sag);
  QOR3DCylinderRep(QORModelIdentificator& identificator, void* unused, const QORMathPointf& base,
                   const QORMathPointf& top, float radius, const float* sag);
  ~QOR3DCylinderRep() override;

  bool HasSoundLevels() const override;
  bool IsDegenerate(float toleranceScale) const override;
  std::unique_ptr<QOROutlineBuilder> MakeOutlineBuilder() const override;
  void GetEndCircles(QORGraphicPrimitive& level, std::vector<float>& first,
                     std::vector<float>& last) const override;

 private:
  void Build(QORMathPointf base, QORMathPointf top, float radius, const float* sag);
};
