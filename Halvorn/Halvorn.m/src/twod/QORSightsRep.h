#pragma once

#include "System/QORHolder.h"
#include "twod/QOR2DRep.h"

class QOR2DLineGP;
class QORMathPoint2Df;

// A sighting mark: the four corners of a square, two strokes each, in the highlight colour. It can't be
// picked.
class QOR_EXPORT QORSightsRep : public QOR2DRep {
 public:
  // Lengths are pixels.
  static QORSightsRep* CreateRep(const QORMathPoint2Df& center, int halfSize, int strokeLength);
  QORSightsRep(const QORMathPoint2Df& center, int halfSize, int strokeLength);
  // Copies share the strokes.
  QORSightsRep(const QORSightsRep& source);
  QORSightsRep& operator=(const QORSightsRep& source);

  void DrawShading(QORRender& render, int inside) override;
  int IsOkToDraw(QORRender&, int) override { return 1; }

 protected:
  ~QORSightsRep() override;

 private:
  QORHolder<QOR2DLineGP> _strokes;
};
