#pragma once

#include "reps/QOR3DBagRep.h"

// A bag whose children are drawn under a tolerance scale of their own: that much more or less rounding of
// their coordinates is forgiven, as where corners lie on a clipping plane. No unit of length needs one.
class QOR_EXPORT QOR3DBagRepWithToleranceScale : public QOR3DBagRep {
  QORDeclareClass;

  static QOR3DBagRepWithToleranceScale* CreateRep();

  HRESULT GetToleranceScale(float& scale) const;
  HRESULT SetToleranceScale(float scale);

  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void Draw(QORRender& render, int inside) override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;

 protected:
  QOR3DBagRepWithToleranceScale() = default;
  ~QOR3DBagRepWithToleranceScale() override;

 private:
  float _toleranceScale = 1;
};
