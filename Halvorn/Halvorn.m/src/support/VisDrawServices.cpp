/*
 * Passes requests for continuous drawing on to the letter of a support. A support gives its letter
 * directly, while a viewer is looked up through VisQualityTools and may have none.
 */
#include "support/VisDrawServices.h"

#include <utility>

#include "quality/VisQualityTools.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

VisDrawServices::Handle VisDrawServices::ActivateContinuousDraw(QORSupport& support, Callback callback) {
  return support.GetLetter().ActivateContinuousDraw(std::move(callback));
}

VisDrawServices::Handle VisDrawServices::ActivateContinuousDraw(QORVizViewer* viewer, Callback callback) {
  l_QORSupport* const letter = VisQualityTools::GetLetter(viewer);
  // Without a letter the callback is dropped, and the caller gets an iterator that points into no
  // list.
  return letter ? letter->ActivateContinuousDraw(std::move(callback)) : Handle();
}

void VisDrawServices::DeactivateContinuousDraw(QORSupport& support, Handle handle) {
  support.GetLetter().DeactivateContinuousDraw(handle);
}

void VisDrawServices::DeactivateContinuousDraw(QORVizViewer* viewer, Handle handle) {
  if (l_QORSupport* const letter = VisQualityTools::GetLetter(viewer))
    letter->DeactivateContinuousDraw(handle);
}
