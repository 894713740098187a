/*
 * Creates the lights and ends them with their last parent. Each CreateRep goes through Create, and
 * so through MakeObservable; RemoveParent then watches the last link and calls Destroy.
 */
#include "reps/QOR3DSlaveLightSourceRep.h"

#include "graph/QORLastLink.h"

template <class... Arguments>
QOR3DSlaveLightSourceRep* QOR3DSlaveLightSourceRep::Create(const Arguments&... arguments) {
  return static_cast<QOR3DSlaveLightSourceRep*>(MakeObservable(new QOR3DSlaveLightSourceRep(arguments...)));
}

QOR3DSlaveLightSourceRep* QOR3DSlaveLightSourceRep::CreateRep() {
  return Create();
}

QOR3DSlaveLightSourceRep* QOR3DSlaveLightSourceRep::CreateRep(const QOR3DLightSourceRep& source) {
  return Create(source);
}

QOR3DSlaveLightSourceRep* QOR3DSlaveLightSourceRep::CreateRep(QORLightSourceType type,
                                                              QORLightSourceMode mode,
                                                              const QORMathPointf& position,
                                                              const QORMathDirectionf& direction,
                                                              float spotAngle) {
  return Create(type, mode, position, direction, spotAngle);
}

// The flag must be set before the base class takes the light from its parents: that leads back
// into RemoveParent, which would otherwise call Destroy a second time.
void QOR3DSlaveLightSourceRep::Destroy() {
  _isEnding = true;  // it leaves its parents first
  QOR3DLightSourceRep::Destroy();
}

HRESULT QOR3DSlaveLightSourceRep::RemoveParent(QORRep* parent) {
  if (!parent || parent == this) return E_INVALIDARG;
  // Where parents count, the last one may have ended it already.
  uint32_t references = 0;
  // Must exist before the parent is removed, as it is asked afterwards.
  const QORLastLink link(*this);
  const HRESULT result = RemoveParent(*parent, &references);
  // The count is tested first: at 0 the light may be gone, and _isEnding must not be read.
  if (SUCCEEDED(result) && references > 0 && link.IsGone() && !_isEnding) Destroy();
  return result;
}
