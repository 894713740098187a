#include "shapes/QORShapeDrawing.h"

#include <cstring>

#include "System/QORGetEnv.h"
#include "culling/QORCullingRender.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRep.h"
#include "graph/QORSupportTypes.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "render/QORViewModeScope.h"

namespace QORShapeDrawing {

bool UsesRenderEngine() {
  static const bool on = [] {
    const char* const value = QORGetEnv("QORDevForOVL");
    return !value || std::strcmp(value, "1") != 0;
  }();
  return on;
}

void GeometryChanged(QORRep& rep, Change change) {
  rep.ClearDrawInformation();
  VisSGOccurrenceUpdateData data;
  data.kind = VisSGFeature_Geometry;
  data.parameter = change;
  VisSGOccurrenceHook::FeatureModified(rep, data);
}

const vDrawInformation* FindDrawLists(QORRender& render, QORRep& rep) {
  const auto* const culling =
      render.GetGPUStorageManager() ? dynamic_cast<QORCullingRender*>(&render) : nullptr;
  return culling && culling->IsVDrawInfoEnabled() ? rep.GetDrawInformation() : nullptr;
}

void PushDraws(QORRender& render, const vDrawInformation& info, int viewMode, float sag,
               const std::function<void(const DrawRecord&, const Push&)>& surround) {
  unsigned cursor = 0;
  while (const LODListHeader* const lists = info.NextDraw(cursor, static_cast<uint32_t>(viewMode))) {
    for (const DrawRecord& draw : SelectDrawInfoLodBlock(lists, sag)->GetDraws()) {
      const vIVertexAssembly* const assembly = info.GetVertexAssembly(draw.range.assembly);
      const auto push = [&] {
        // Outlines without faces would keep a draw from being seen.
        const QORViewModeScope outlines(render, QORViewOutlines,
                                        render.ViewMode(QORViewOutlines) && render.ViewMode(QORViewFaces));
        render.SetVertexAssembly(assembly);
        render.PushSimpleDraw(draw.range);
      };
      if (assembly) surround(draw, std::cref(push));
    }
  }
  render.SetVertexAssembly(nullptr);
}

void SetType(QORRep& rep, QORAttributeType type) {
  QORGraphicAttributeSet attributes = rep.GetRepGAS();
  attributes.SetType(type);
  rep.SetGraphicAttributeSet(attributes);
}

}  // namespace QORShapeDrawing
