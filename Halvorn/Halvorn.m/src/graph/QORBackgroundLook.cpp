#include "graph/QORBackgroundLook.h"

#include "graph/QORRep.h"
#include "render/QORRender.h"
#include "support/QORSupport.h"

// Flags of QORRender::InheritAttributes. Where the background mode holds for all but the background, what
// lies over it enters what it otherwise leaves.
static int GetFlag(const QORRender& render, bool isEnd) {
  constexpr int Enter = 256, Leave = 512, Inverted = 32;
  const bool isInverted = render.GetSupport()->GetBackground3DViewMode() & Inverted;
  return isInverted == isEnd ? Leave : Enter;
}

// To picks the flags mean that nothing can be hit, which holds for what is hidden, and not for what is faint.
static bool IsOverBackground(const QORRender& render, const QORRep& rep) {
  constexpr int HiddenFromPicks = 4;
  const QORSupport* const support = render.GetSupport();
  const int mode = support ? support->GetBackground3DViewMode() : 0;
  return (render.IsAPickingRender() ? mode & HiddenFromPicks : mode) && !rep.IsIn3DBackground();
}

QORBackgroundLook::QORBackgroundLook(QORRender& render, const QORRep& rep)
    : _render(IsOverBackground(render, rep) ? &render : nullptr) {
  const QORGraphicAttributeSet defaults;
  if (_render) _render->InheritAttributes(&defaults, GetFlag(*_render, false));
}

QORBackgroundLook::~QORBackgroundLook() {
  const QORGraphicAttributeSet defaults;
  if (_render) _render->InheritAttributes(&defaults, GetFlag(*_render, true));
}
