#pragma once

#include "culling/QORCullingRender.h"
#include "drawinfo/vImplDrawableUtils.h"

// While it lives, reps hand a render their primitives also where it takes draw information.
class QORPrimitivesScope {
 public:
  explicit QORPrimitivesScope(QORRender& render)
      : _render(vImplDrawableUtils::AsRecorder(render)), _storages(render.GetGPUStorageManager()) {
    if (!_render) return;
    _render->SetEnableVDrawInfo(false);
    _render->SetGPUStorageManager(nullptr);
  }
  QORPrimitivesScope(const QORPrimitivesScope&) = delete;
  QORPrimitivesScope& operator=(const QORPrimitivesScope&) = delete;
  ~QORPrimitivesScope() {
    if (!_render) return;
    _render->SetGPUStorageManager(_storages);
    _render->SetEnableVDrawInfo(true);
  }

 private:
  QORCullingRender* const _render;
  QORVisGPUStorageManager* const _storages;
};
