#pragma once

#include "graph/QORSupportTypes.h"
#include "render/QORRender.h"

// Within its scope the render applies materials in any view mode. The current one comes back at the end.
class QORShowMaterials {
 public:
  explicit QORShowMaterials(QORRender& render)
      : _render(render),
        _areShown(render.ViewMode(QORViewMaterials)),
        _material(render.GetCurrentMaterial()) {
    _render.SetViewMode(QORViewMaterials, 1);
  }
  ~QORShowMaterials() {
    if (_render.GetCurrentMaterial() != _material) _render.SetCurrentMaterial(_material);
    _render.SetViewMode(QORViewMaterials, _areShown);
  }
  QORShowMaterials(const QORShowMaterials&) = delete;
  QORShowMaterials& operator=(const QORShowMaterials&) = delete;

 private:
  QORRender& _render;
  const int _areShown;
  QORGraphicMaterial* const _material;
};
