/*
 * Saves the view mode bit, the current material and, for a culling render, the owner of its
 * inherited material, then sets the bit and clears the owner until the destructor puts all three
 * back.
 */
#include "render/QORShowMaterials.h"

#include "culling/QORCullingRender.h"
#include "graph/QORSupportTypes.h"

static QORRep* GetOwner(const QORRender& render) {
  return render.IsACullingRender() ? static_cast<const QORCullingRender&>(render).GetInheritedMaterialOwner()
                                   : nullptr;
}

QORShowMaterials::QORShowMaterials(QORRender& render)
    : _render(render),
      _areShown(render.ViewMode(QORViewMaterials)),
      _material(render.GetCurrentMaterial()),
      _owner(GetOwner(render)) {
  _render.SetViewMode(QORViewMaterials, 1);
  SetOwner(nullptr);
}

QORShowMaterials::~QORShowMaterials() {
  if (_render.GetCurrentMaterial() != _material) _render.SetCurrentMaterial(_material);
  _render.SetViewMode(QORViewMaterials, _areShown);
  SetOwner(_owner);
}

void QORShowMaterials::SetOwner(QORRep* owner) {
  // A non-null _owner came from a culling render, so the cast holds; without one there is nothing
  // to clear or restore.
  if (_owner) static_cast<QORCullingRender&>(_render).SetInheritedMaterialOwner(owner);
}
