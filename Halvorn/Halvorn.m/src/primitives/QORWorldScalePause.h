#pragma once

#include "geometry/QOR4x4Matrix.h"
#include "render/QORRender.h"

// While it lives, a symbol is drawn without the scale of the world: about the origin of its frame, or about
// a point of its own.
class QORWorldScalePause {
 public:
  explicit QORWorldScalePause(QORRender& render, const QORMathPointf* center = nullptr)
      : _render(render), _drawing(&render) {
    if (!render.IsCurrentWorldScaled()) return;
    QOR4x4Matrix matrix;
    render.GetWorldScaleCancelMatrix(matrix);
    if (center) {
      const QORMathVectorf toCenter = *center - QORMathPointf();
      matrix = QOR4x4Matrix(-toCenter) * matrix * QOR4x4Matrix(toCenter);
    }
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
