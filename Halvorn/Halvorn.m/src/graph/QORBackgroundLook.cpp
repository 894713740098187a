#include "graph/QORBackgroundLook.h"

#include "graph/QORRep.h"
#include "render/QORRender.h"
#include "support/QORSupport.h"

// Flags of QORRender::InheritAttributes.
static constexpr int OverBackground = 512, EndOverBackground = 256;

static bool IsOverBackground(const QORRender& render, const QORRep& rep) {
  const QORSupport* const support = render.GetSupport();
  return support && support->GetBackground3DViewMode() && !rep.IsIn3DBackground();
}

QORBackgroundLook::QORBackgroundLook(QORRender& render, const QORRep& rep)
    : _render(IsOverBackground(render, rep) ? &render : nullptr) {
  const QORGraphicAttributeSet defaults;
  if (_render) _render->InheritAttributes(&defaults, OverBackground);
}

QORBackgroundLook::~QORBackgroundLook() {
  const QORGraphicAttributeSet defaults;
  if (_render) _render->InheritAttributes(&defaults, EndOverBackground);
}
