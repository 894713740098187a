/*
 * Sets the draw layer around whatever the base bag draws, in a frame and on a path alike. Only a
 * QORCullingRender knows layers; other renders draw the children as usual. The layer is streamed
 * behind the data of the base, so both directions keep that order.
 */
#include "reps/QORISO3DBagRep.h"

#include <utility>

#include "culling/QORCullingRender.h"
#include "graph/QORRepChange.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "stream/QORStreamer.h"

QORImplementClass(QORISO3DBagRep, QOR3DBagRep);

// With layer 2, the children are recorded on 2 and what comes after them on 3.
static void DrawOnLayer(QORRender& render, unsigned layer, auto draw) {
  auto* const culling = dynamic_cast<QORCullingRender*>(&render);
  if (culling) culling->SetDrawLayer(static_cast<int>(layer));
  draw();
  if (culling) culling->SetDrawLayer(static_cast<int>(layer + 1));
}

QORISO3DBagRep::QORISO3DBagRep(int layer) : _drawLayer(static_cast<unsigned>(layer)) {
  VisSGObservableStatus::SetObservable(*this, 1);
}

QORISO3DBagRep::~QORISO3DBagRep() = default;

QORISO3DBagRep* QORISO3DBagRep::CreateRep(int layer) {
  return new QORISO3DBagRep(layer);
}

void QORISO3DBagRep::SetDrawLayer(unsigned layer) {
  // Setting the same layer again tells nobody.
  if (std::exchange(_drawLayer, layer) == layer) return;
  QORTellChange(*this, {.kind = VisSGFeature_LayerPriority, .parameter = layer});
}

void QORISO3DBagRep::DrawShading(QORRender& render, int inside) {
  DrawOnLayer(render, _drawLayer, [&] { QOR3DBagRep::DrawShading(render, inside); });
}

void QORISO3DBagRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  DrawOnLayer(render, _drawLayer, [&] { QOR3DBagRep::DrawPath(render, inside, path); });
}

void QORISO3DBagRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DBagRep::Stream(streamer, writeTag);
  streamer.WriteUInt(_drawLayer);
}

void QORISO3DBagRep::UnStream(QORStreamer& streamer) {
  QOR3DBagRep::UnStream(streamer);
  streamer.ReadUInt(_drawLayer);
}
