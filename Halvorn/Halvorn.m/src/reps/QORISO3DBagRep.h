#pragma once

#include "reps/QOR3DBagRep.h"

// A bag whose children are recorded on a draw layer. What follows it goes to the next layer.
class QOR_EXPORT QORISO3DBagRep : public QOR3DBagRep {
  QORDeclareClass;

  static QORISO3DBagRep* CreateRep(int layer = 0);
  QORISO3DBagRep(const QORISO3DBagRep&) = default;

  unsigned GetDrawLayer() const { return _drawLayer; }
  void SetDrawLayer(unsigned layer);

  void Draw(QORRender& render, int inside) final { QOR3DBagRep::Draw(render, inside); }
  int IsOkToDraw(QORRender& render, int inside) final { return QOR3DBagRep::IsOkToDraw(render, inside); }
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  explicit QORISO3DBagRep(int layer);
  ~QORISO3DBagRep() override;

 private:
  unsigned _drawLayer;
};
