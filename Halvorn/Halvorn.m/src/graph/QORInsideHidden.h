#pragma once

#include "render/QORRender.h"

// Below a hidden bag everything counts as hidden.
class QORInsideHidden {
 public:
  QORInsideHidden(QORRender& render, bool hidden)
      : _render(hidden && !render.IsInsideHidden() ? &render : nullptr) {
    if (_render) _render->SetInsideHidden(1);
  }
  QORInsideHidden(const QORInsideHidden&) = delete;
  QORInsideHidden& operator=(const QORInsideHidden&) = delete;
  ~QORInsideHidden() {
    if (_render) _render->SetInsideHidden(0);
  }

 private:
  QORRender* const _render;
};
