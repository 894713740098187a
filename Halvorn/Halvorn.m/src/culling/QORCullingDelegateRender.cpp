#include "culling/QORCullingDelegateRender.h"

QORCullingDelegateRender::QORCullingDelegateRender(QORRender& owner) : QORDelegateRender(owner) {}

void QORCullingDelegateRender::Clean(const QORSupport&) {
  _drawInformation = nullptr;
}

// Ranges come with the buffers of draw information; until reps have them, none can be selected.
int QORCullingDelegateRender::PrepareGPMaps(unsigned, unsigned, unsigned) {
  return 0;
}
