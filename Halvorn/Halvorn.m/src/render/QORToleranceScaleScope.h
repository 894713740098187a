/*
 * Reads the scale in force into _outer before pushing the new one, and hands _outer to
 * PopToleranceScale at the end, so nested scopes must end in reverse order.
 */
#pragma once

#include "render/QORRender.h"

// While it lives, the render has this tolerance scale.
class QORToleranceScaleScope {
 public:
  QORToleranceScaleScope(QORRender& render, float scale) : _render(render) {
    render.GetToleranceScale(_outer);
    render.PushToleranceScale(scale);
  }
  QORToleranceScaleScope(const QORToleranceScaleScope&) = delete;
  QORToleranceScaleScope& operator=(const QORToleranceScaleScope&) = delete;
  ~QORToleranceScaleScope() { _render.PopToleranceScale(_outer); }

 private:
  QORRender& _render;
  float _outer = 1;
};
