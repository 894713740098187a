#pragma once

#include "render/QORRender.h"

// Sets or clears one bit of a render's view mode while it lives.
class QORViewModeScope {
 public:
  QORViewModeScope(QORRender& render, int bit, bool on)
      : _render(render), _bit(bit), _wasOn(render.QORRender::ViewMode(bit) != 0) {
    render.SetViewMode(bit, on);
  }
  QORViewModeScope(const QORViewModeScope&) = delete;
  QORViewModeScope& operator=(const QORViewModeScope&) = delete;
  ~QORViewModeScope() { _render.SetViewMode(_bit, _wasOn); }

 private:
  QORRender& _render;
  const int _bit;
  const bool _wasOn;
};
