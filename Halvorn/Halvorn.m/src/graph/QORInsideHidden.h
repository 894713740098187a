#pragma once

#include "graph/QORGraphicAttributeSet.h"
#include "render/QORRender.h"

// Whether the space that a render draws, the visible or the hidden one, holds what has these attributes. What
// is free of spaces is drawn in both, and hidden in both.
inline bool QORIsInDrawnSpace(const QORGraphicAttributeSet& attributes, const QORRender& render) {
  const bool hidden = attributes.GetShowMode();
  return attributes.GetShowFreeMode() || render.IsShowSpace() ? !hidden : hidden || render.IsInsideHidden();
}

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
