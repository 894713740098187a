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

static bool IsOverBackground(const QORRender& render, const QORRep& rep) {
  const QORSupport* const support = render.GetSupport();
  return support && support->GetBackground3DViewMode() && !rep.IsIn3DBackground();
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
