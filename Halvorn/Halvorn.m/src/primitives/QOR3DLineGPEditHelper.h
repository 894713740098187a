#pragma once

#include "System/QORSysTypes.h"
#include "primitives/QORGPTypes.h"
#include "primitives/QORGraphicPrimitiveEditHelper.h"

class QOR3DInternalSmoothEdgeGP;
class QOR3DLineGP;
class QOR3DLineGPWithCrvParams;
class QORViz3DLine;

// Changes a line that lies in a rep. Attach it with Reset, change the line, and let the helper go, or attach
// it to the next line or to null.
class QOR_EXPORT QOR3DLineGPEditHelper : public QORGraphicPrimitiveEditHelper {
 public:
  // A line that several reps share is replaced in this one by a copy, which is then edited.
  static constexpr unsigned ReplaceByDuplicateIfMultiAggreg = 8;

  static GPEditAuthorization IsEditionPossible(QOR3DLineGP* line, QORRep* rep);
  HRESULT Reset(QOR3DLineGP* line, QORRep* rep);
  HRESULT ResetExtended(QOR3DLineGP* line, QORRep* rep, unsigned options);

  // Null and 0 without a line; the parameters also when the line has none.
  void Get(float*& points, int& count, int& kind);
  void Get(float*& points, int& count, int& kind, float*& parameters);
  HRESULT GetCrvParams(float** parameters);
  HRESULT GetTangents(float** tangents);
  // The line when it is of this class, else null.
  QOR3DLineGPWithCrvParams* GetLineWParams();
  QOR3DInternalSmoothEdgeGP* GetSmoothEdge();

  // Without a copy the array, from malloc, is taken over.
  HRESULT SetTangents(float* tangents, int copy);
  HRESULT SetTangents(const float* tangents);
  // Takes the points over and releases the primitive.
  void AdoptVizPrimitive(QORViz3DLine* primitive);
  void CopyVizPrimitive(const QORViz3DLine* primitive);

 private:
  QOR3DLineGP* GetLine() const;
};
