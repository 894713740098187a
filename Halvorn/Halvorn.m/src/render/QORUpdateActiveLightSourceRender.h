#pragma once

#include "render/QORRepRender.h"

// Draws nothing. It counts the light sources of a scene on its support, in the order in which it meets them,
// and switches on just those within QORSupport::GetMaxLightNumber. Call QORSupport::ResetLight before a pass.
class QOR_EXPORT QORUpdateActiveLightSourceRender : public QORRepRender {
  QORDeclareClass;

  explicit QORUpdateActiveLightSourceRender(const QORSupport& support);
  QORUpdateActiveLightSourceRender(const QORUpdateActiveLightSourceRender& source);
  QORUpdateActiveLightSourceRender& operator=(const QORUpdateActiveLightSourceRender&) = default;

  using QORRepRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep&, void*&) override { return 1; }
  QORRender* PushMatrix(QOR3x3Matrix&) override { return this; }
  QORRender* PushMatrix(QOR4x4Matrix&) override { return this; }
  void PopMatrix(QORRender*) override {}
};
