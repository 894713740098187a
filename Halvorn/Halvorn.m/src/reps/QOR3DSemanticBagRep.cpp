/*
 * Ties the drawing of a bag to the view mode by way of its type. GetHidingMode turns the type into
 * one bit, and both drawing methods ask it before they pass control to QOR3DBagRep.
 */
#include "reps/QOR3DSemanticBagRep.h"

#include "graph/QORRepChange.h"
#include "graph/QORSupportTypes.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DSemanticBagRep, QOR3DBagRep);

QOR3DSemanticBagRep::~QOR3DSemanticBagRep() = default;

void QOR3DSemanticBagRep::SetType(unsigned char type) {
  if (type == _type) return;
  _type = type;
  QORTellChange(*this, QORChange::Settings);
}

int QOR3DSemanticBagRep::GetHidingMode() const {
  // Type 3 gives QORViewWithoutAxes; type 0 or 7 gives 0, which the callers take as never hidden.
  return _type == Axes     ? QORViewWithoutAxes
         : _type == Wires  ? QORViewWithoutWires
         : _type == Points ? QORViewWithoutPoints
                           : 0;
}

void QOR3DSemanticBagRep::DrawShading(QORRender& render, int inside) {
  const int mode = GetHidingMode();
  // A hidable bag is also left out where the view mode has none of the QORViewAnyBits.
  if (mode && (render.ViewMode(mode) || !render.ViewMode(QORViewAnyBits))) return;
  QOR3DBagRep::DrawShading(render, inside);
}

void QOR3DSemanticBagRep::DrawContentOnPath(QORRender& render, int inside, QORRepPath& path) {
  const int mode = GetHidingMode();
  if (!mode || !render.ViewMode(mode)) QOR3DBagRep::DrawContentOnPath(render, inside, path);
}

void QOR3DSemanticBagRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DBagRep::Stream(streamer, writeTag);
  streamer.WriteUChar(_type);
}

// The type follows the data of the bag, as in Stream.
void QOR3DSemanticBagRep::UnStream(QORStreamer& streamer) {
  QOR3DBagRep::UnStream(streamer);
  streamer.ReadUChar(_type);
}
