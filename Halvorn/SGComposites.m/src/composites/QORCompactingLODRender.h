#pragma once

#include "render/QORRepRender.h"

// Walks a whole scene without regard to what is seen, for work on levels of detail. It may force downloads of
// large data, but only so many: "LDH_DL_MAX", 100 without it.
class QOR_EXPORT QORCompactingLODRender : public QORRepRender {
  QORDeclareClass;

  explicit QORCompactingLODRender(const QORSupport& support);

  // Takes one download from the allowance; 0 when it is used up.
  unsigned char AllowForceDownload();
  void IncrAllowForceDownload() { ++_forcedDownloads; }
  void ResetForceDownloadCount();

  using QORRepRender::DrawRepresentation;
  int DrawRepresentation(QORRep&, int, void*&) override { return 1; }
  using QORRepRender::BeginDraw;
  void BeginDraw(QORViewpoint&) override {}
  void EndDraw(QORViewpoint&) override {}

  using QORRepRender::IsDrawable;
  int IsDrawable(const QORGraphicAttributeSet&, const QOR3DBoundingSphere&, const QORRep&,
                 QORGraphicMaterial*) override {
    return 1;
  }
  using QORRepRender::IsToSmall;
  int IsToSmall(const QOR3DBoundingSphere&) override { return 0; }
  using QORRepRender::IsInside;
  int IsInside(const QOR3DBoundingSphere&) override { return 1; }
  int IsOutside(float, float, float) override { return 0; }

  QORRender* PushMatrix(QOR3x3Matrix&) override { return this; }
  QORRender* PushMatrix(QOR4x4Matrix&) override { return this; }
  void PopMatrix(QORRender*) override {}
  void PushReference() override {}
  void PopReference() override {}

 private:
  unsigned _forcedDownloads;
};
