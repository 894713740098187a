#pragma once

#include "reps/QOR3DBagRep.h"

// A bag that observers of the scene graph see from its creation on. Its drawing is final.
class QOR_EXPORT QOR3DFinalBagRep : public QOR3DBagRep {
  QORDeclareClass;

  static QOR3DFinalBagRep* CreateRep();
  QOR3DFinalBagRep(const QOR3DFinalBagRep& source) = default;
  QOR3DFinalBagRep& operator=(const QOR3DFinalBagRep& source) = default;

  void Draw(QORRender& render, int inside) final;
  void DrawShading(QORRender& render, int inside) final;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) final;
  int IsOkToDraw(QORRender& render, int inside) final;

 protected:
  QOR3DFinalBagRep();
  QOR3DFinalBagRep(QORModelIdentificator& identificator, QORVisuController* controller);
  ~QOR3DFinalBagRep() override;
};
