#pragma once

#include "primitives/QORGraphicPrimitiveEditHelper.h"

class QOR3DBoundingGP;
class QOR3DEdgeGP;
class QOR3DEdgeGPWithCrvParams;
class QORViz3DEdge;

// Changes an edge that lies in a rep; used like QOR3DLineGPEditHelper. What is missing comes as null and 0.
class QOR_EXPORT QOR3DEdgeGPEditHelper : public QORGraphicPrimitiveEditHelper {
 public:
  // An edge that several reps share is replaced in this one by a copy, which is then edited.
  static constexpr unsigned ReplaceByDuplicateIfMultiAggreg = 4;

  static GPEditAuthorization IsEditionPossible(QOR3DEdgeGP* edge, QORRep* rep);
  HRESULT Reset(QOR3DEdgeGP* edge, QORRep* rep);
  HRESULT ResetExtended(QOR3DEdgeGP* edge, QORRep* rep, unsigned options);
  QOR3DEdgeGP* GetEdge() const;
  QOR3DEdgeGPWithCrvParams* GetEdgeWParams() const;

  // The indices become float offsets of 32 bits into the positions, which are those of the first face.
  void Get(QOR3DBoundingGP*& face1, QOR3DBoundingGP*& face2, const float*& positions, int*& indices,
           int& count);
  void Get(QOR3DBoundingGP*& face1, QOR3DBoundingGP*& face2, const float*& positions, int*& indices,
           int& count, float*& parameters);
  // As they are stored; with `unpack` as float offsets.
  void GetRaw(void*& indices, unsigned& count, unsigned& indexType, int unpack);

  // E_FAIL for an edge without curve parameters.
  HRESULT GetCrvParams(float** parameters);
  HRESULT GetTangents(float** tangents);
  // Without a copy the edge takes the array over, which comes from malloc.
  HRESULT SetTangents(float* tangents, int copy);
  HRESULT SetTangents(const float* tangents);

  // Null leaves the edge without indices. The first also releases the primitive.
  void AdoptVizPrimitive(QORViz3DEdge* primitive);
  void CopyVizPrimitive(const QORViz3DEdge* primitive);

 private:
  friend class QORVizRenumbering;
  static void ResetStorage(QOR3DEdgeGP& edge);

  QORViz3DEdge* GetIndices() const;
  void SetIndices(QORViz3DEdge* indices);
};
