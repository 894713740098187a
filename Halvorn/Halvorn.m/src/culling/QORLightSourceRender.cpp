/*
 * Draws one viewpoint's rep list between BeginDraw and EndDraw, and keeps the process-wide flag in
 * an atomic, so that threads can share it without a data race.
 */
#include "culling/QORLightSourceRender.h"

#include <atomic>

#include "viewpoint/QORViewpoint.h"

namespace {

constinit std::atomic<unsigned> lightSourceFlag = 0;

}  // namespace

QORLightSourceRender::QORLightSourceRender(const QORSupport& support) : QORCullingRender(support) {
  SetSemanticLevel(-1);
  // With draw information off, reps hand over primitives, which the empty overrides then drop.
  SetEnableVDrawInfo(false);
}

void QORLightSourceRender::Draw(QORViewpoint& viewpoint) {
  _showSpace = viewpoint.IsShowSpace();
  BeginDraw(viewpoint);
  DrawRepList(viewpoint.GetRepList());
  EndDraw(viewpoint);
}

unsigned QORLightSourceRender::GetFlag() {
  return lightSourceFlag;
}

void QORLightSourceRender::SetFlag(unsigned flag) {
  lightSourceFlag = flag;
}
