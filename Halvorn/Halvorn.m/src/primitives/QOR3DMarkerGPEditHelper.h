#pragma once

#include "System/QORSysTypes.h"
#include "primitives/QORGPTypes.h"
#include "primitives/QORGraphicPrimitiveEditHelper.h"

class QOR3DMarkerGP;
class QORViz3DMarker;

// Changes a marker that lies in a rep; used like QOR3DLineGPEditHelper.
class QOR_EXPORT QOR3DMarkerGPEditHelper : public QORGraphicPrimitiveEditHelper {
 public:
  // A marker that several reps share is replaced in this one by a copy, which is then edited.
  static constexpr unsigned ReplaceByDuplicateIfMultiAggreg = 16;

  static GPEditAuthorization IsEditionPossible(QOR3DMarkerGP* marker, QORRep* rep);
  HRESULT Reset(QOR3DMarkerGP* marker, QORRep* rep);
  HRESULT ResetExtended(QOR3DMarkerGP* marker, QORRep* rep, unsigned options);

  // Null and 0 without a marker.
  void Get(float*& points, int& count, unsigned short& symbol);
  void SetSymbolType(unsigned short symbol);
  // The first also releases the primitive.
  void AdoptVizPrimitive(QORViz3DMarker* primitive);
  void CopyVizPrimitive(const QORViz3DMarker* primitive);

 private:
  QOR3DMarkerGP* GetMarker() const;
};
