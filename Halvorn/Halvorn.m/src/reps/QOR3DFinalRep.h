#pragma once

#include "reps/QOR3DRep.h"

// A plain 3D rep that observers of the scene graph see from its creation on. Its drawing is final.
class QOR_EXPORT QOR3DFinalRep : public QOR3DRep {
  QORDeclareClass;

  static QOR3DFinalRep* CreateRep();
  QOR3DFinalRep(const QOR3DFinalRep& source) = default;
  QOR3DFinalRep& operator=(const QOR3DFinalRep& source) = default;

  void Draw(QORRender& render, int inside) final;
  void DrawShading(QORRender& render, int inside) final;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) final;
  int IsOkToDraw(QORRender& render, int inside) final;

 protected:
  QOR3DFinalRep();
  ~QOR3DFinalRep() override;
};
