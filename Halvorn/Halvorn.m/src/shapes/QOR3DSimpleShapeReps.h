#pragma once

#include "System/QORHolder.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DRep.h"

class QORVisuController;

// Solids that are tessellated once, into one face. Their counts of sides are brought to at least 3; their
// creation answers null for numbers that aren't finite.
class QOR_EXPORT QOR3DSimpleShapeRep : public QOR3DRep {
 public:
  QORGraphicPrimitive* GetGeomElement(int index) override { return index == 0 ? _face.get() : nullptr; }
  int GetGeomIndex(const QORGraphicPrimitive* gp) override { return gp && gp == _face.get() ? 0 : -1; }

 protected:
  using QOR3DRep::QOR3DRep;
  QOR3DSimpleShapeRep() = default;
  void DrawFace(QORRender& render);

  QORHolder<QOR3DFaceGP> _face;
};

// A closed cone.
class QOR_EXPORT QOR3DSimpleConeRep : public QOR3DSimpleShapeRep {
  QORDeclareClass;

  QOR3DSimpleConeRep(const QORMathPointf& base, const QORMathPointf& apex, float radius, int sideCount);
  static QOR3DSimpleConeRep* CreateRep(const QORMathPointf& base, const QORMathPointf& apex, float radius,
                                       int sideCount);
  void Modify(const QORMathPointf& base, const QORMathPointf& apex, float radius);
  void DrawShading(QORRender& render, int inside) override;

 private:
  void BuildFaces(const QORMathPointf& base, const QORMathPointf& apex, float radius);

  const int _sideCount;
};

// A sphere with its poles on the second axis, or the half of it on one side of the third.
class QOR_EXPORT QOR3DSimpleSphereRep : public QOR3DSimpleShapeRep {
  QORDeclareClass;

  enum Half : int { PositiveHalf = -1, Whole = 0, NegativeHalf = 1 };

  QOR3DSimpleSphereRep(const QORMathPointf& center, float radius, int resolution, int half = Whole);
  QOR3DSimpleSphereRep(const QORMathPointf& center, float radius, int resolution,
                       QORModelIdentificator& identificator, QORVisuController* controller);
  static QOR3DSimpleSphereRep* CreateRep(const QORMathPointf& center, float radius, int resolution,
                                         int half = Whole);

  void UpdateTextureCoordinates(QORMappingOperator* mapping) override;
  vDrawInformation* GetDrawInformation() override;
  void DrawShading(QORRender& render, int inside) override;

 protected:
  ~QOR3DSimpleSphereRep() override;

 private:
  void BuildFaces(const QORMathPointf& center, float radius, int resolution, int half);
};
