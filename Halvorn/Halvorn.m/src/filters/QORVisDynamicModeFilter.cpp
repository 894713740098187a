/*
 * Filters reps out of picking while the viewpoint of the render's support is in dynamic mode, and
 * reports what each kind of engine does with them meanwhile.
 */
#include "filters/QORVisDynamicModeFilter.h"

#include "base/HalvornToVisuFConnectTool.h"
#include "filters/QORVisPublisher.h"
#include "filters/l_QORVisFilter.h"
#include "render/QORRender.h"
#include "support/QORSupport.h"

namespace {

struct Letter : l_QORVisFilter {
  using l_QORVisFilter::IsFiltered;
  int IsFiltered(QORRep&, QORRender& render) override {
    // Other renders are never filtered here, so drawing is unaffected. The support is tested
    // because it is dereferenced below.
    if (!render.IsAPickingRender() || !render.GetSupport()) return 0;
    int moves = 0;
    HalvornToVisuFConnectTool::IsDynamicMode(&render.GetSupport()->GetLetter(), moves);
    // Starting from 0, moves leaves the reps pickable unless the tool sets it to exactly 1.
    return moves == 1;
  }
  HRESULT Publish(QORVisPublisher& publisher) override {
    return publisher.PublishSection("QORVisDynamicModeFilter");
  }
};

}  // namespace

QORVisDynamicModeFilter* QORVisDynamicModeFilter::Create() {
  return new QORVisDynamicModeFilter;
}

QORVisDynamicModeFilter::QORVisDynamicModeFilter() : QORVisFilter(new Letter) {}
QORVisDynamicModeFilter::~QORVisDynamicModeFilter() = default;

int QORVisDynamicModeFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

HRESULT QORVisDynamicModeFilter::GetREDynamicMode(ERenderEngine engine, EDynamicMode& mode) const {
  // An unknown engine leaves the mode untouched.
  if (engine != DisplayLists && engine != RenderEngine) return E_FAIL;
  mode = engine == DisplayLists ? NoPick : NoPickNoShow;
  return S_OK;
}
