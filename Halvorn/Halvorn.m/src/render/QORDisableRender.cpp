/*
 * Checks that the render popped is this one; PushMatrix made no copy, so nothing is deleted.
 */
#include "render/QORDisableRender.h"

#include "System/QORFatalError.h"

void QORDisableRender::PopMatrix(QORRender* render) {
  QORAssertFatal(this == render);
}
