#pragma once

#include "geometry/QOR4x4Matrix.h"
#include "render/QORRender.h"

// While it lives, a symbol is drawn without the scale of the world. Its anchor stays with the scaled model,
// and so within the bounds by which the symbol is culled and picked.
class QORWorldScalePause {
 public:
  QORWorldScalePause(QORRender& render, const QORMathPointf& anchor) : _render(render), _drawing(&render) {
    if (!render.IsCurrentWorldScaled()) return;
    QOR4x4Matrix matrix;
    render.GetWorldScaleCancelMatrix(matrix);
    const QORMathVectorf toAnchor = anchor - QORMathPointf();
    matrix = QOR4x4Matrix(-toAnchor) * matrix * QOR4x4Matrix(toAnchor);
    _drawing = render.PushMatrix(matrix);
    _pushed = _drawing != nullptr;
  }
  QORWorldScalePause(const QORWorldScalePause&) = delete;
  QORWorldScalePause& operator=(const QORWorldScalePause&) = delete;
  ~QORWorldScalePause() {
    if (_pushed) _render.PopMatrix(_drawing);
  }

  // The render to draw with; null when it refused the matrix.
  QORRender* GetRender() const { return _drawing; }

 private:
  QORRender& _render;
  QORRender* _drawing;
  bool _pushed = false;
};
