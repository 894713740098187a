#pragma once

#include "primitives/QORGraphicPrimitive.h"

class QORViewpoint;
class QORViewport;

// A primitive whose shape depends on the view, such as a text or a symbol of constant size: renders keep it
// and call ImmediateDraw with the viewpoint of the moment.
class QOR_EXPORT QORDynamicGP : public QORGraphicPrimitive {
  QORDeclareClass;

  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  virtual void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint,
                             const QORViewport* viewport) = 0;

 protected:
  QORDynamicGP() = default;
  QORDynamicGP(const QORDynamicGP&) = default;
  ~QORDynamicGP() override;
};
