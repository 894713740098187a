#include "graph/QORBackgroundLook.h"

#include "graph/QORRep.h"
#include "render/QORRender.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

// Flags of QORRender::InheritAttributes. Where the background mode holds for all but the background, what
// lies over it enters what it otherwise leaves.
static int GetFlag(const QORRender& render, bool isEnd) {
  constexpr int Enter = 256, Leave = 512, Inverted = 32;
  const bool isInverted = render.GetSupport()->GetBackground3DViewMode() & Inverted;
  return isInverted == isEnd ? Leave : Enter;
}

// Only main views have a background. To picks the flags mean that nothing can be hit, which holds for what is
// hidden, and not for what is faint.
static bool IsOverBackground(const QORRender& render, const QORRep& rep) {
  constexpr int HiddenFromPicks = 4;
  const QORSupport* const support = render.GetSupport();
  if (!support || rep.IsIn3DBackground()) return false;
  const int mode = support->GetBackground3DViewMode();
  return (render.IsAPickingRender() ? mode & HiddenFromPicks : mode) &&
         QOR3DViewpoint::AsMain(render.GetViewpoint());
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
