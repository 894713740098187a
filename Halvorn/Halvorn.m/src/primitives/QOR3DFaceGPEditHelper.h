#pragma once

#include <memory>

#include "primitives/QORGraphicPrimitiveEditHelper.h"

class QOR3DFaceGP;
class QORViz3DFace;
class QORVizVertexBuffer;
class l_QORVizVertexBufferEditHelper;

// Changes a face that lies in a rep; used like QOR3DLineGPEditHelper. The arrays of the vertices are only
// handed out when the face has a mutable buffer to itself; what is missing comes as null and 0. Detaching
// computes the bounds of the face anew, and those of its rep follow.
class QOR_EXPORT QOR3DFaceGPEditHelper : public QORGraphicPrimitiveEditHelper {
 public:
  // A face that shares its buffer gets one of its own. Give the rep too: its edges on the face must follow.
  // Faces of a QORSurfacicRep are refused: its SetEditMode gives them theirs.
  static constexpr unsigned EnsureVBEditionPossible = 1;
  // A face that several reps share is replaced in this one by a copy, which is then edited.
  static constexpr unsigned ReplaceByDuplicateIfMultiAggreg = 2;
  static constexpr unsigned DoNotUpdateBoundingElement = 4;

  QOR3DFaceGPEditHelper();
  ~QOR3DFaceGPEditHelper();

  static GPEditAuthorization IsEditionPossible(QOR3DFaceGP* face, QORRep* rep);
  HRESULT Reset(QOR3DFaceGP* face, QORRep* rep) { return ResetExtended(face, rep, 0); }
  HRESULT ResetExtended(QOR3DFaceGP* face, QORRep* rep, unsigned options);
  QOR3DFaceGP* GetFace() const;

  // The counts are those of floats. A face with one normal answers that one.
  void GetVertices(float** vertices, int* floats);
  void GetNormals(float** normals, int* floats);
  void GetUV(float** uv, int* floats);
  void GetTextureCoordinates(float** textures, int* dimension);
  // Both copy.
  void SetTextureCoordinates(const float* textures, unsigned dimension);
  void SetUV(const float* uv);

  // The indices become float offsets of 32 bits.
  void GetIndices(int** triangles, int* triangleCount, int** strips, int* stripCount, int** stripLengths,
                  int** fans, int* fanCount, int** fanLengths);
  // As they are stored; with `unpack` as float offsets.
  void GetIndicesRaw(void*& triangles, unsigned& triangleCount, void*& strips, unsigned& stripCount,
                     unsigned*& stripLengths, void*& fans, unsigned& fanCount, unsigned*& fanLengths,
                     unsigned& indexType, int unpack);

  // The face shares this buffer, which the helper doesn't edit.
  void SetVertexBuffer(QORVizVertexBuffer* buffer);
  // Takes the content of a mutable buffer that no face has, and the caller's reference.
  HRESULT AdoptVertexBuffer(QORVizVertexBuffer* buffer);
  HRESULT CopyVertexBuffer(const QORVizVertexBuffer* buffer);
  // The first also releases the primitive.
  void AdoptVizPrimitive(QORViz3DFace* primitive);
  void CopyVizPrimitive(const QORViz3DFace* primitive);

 private:
  friend class QORVizRenumbering;
  static void SetVertexBuffer(QOR3DFaceGP& face, QORVizVertexBuffer* buffer);

  QORViz3DFace* GetPrimitive() const;
  // Takes over the reference; E_FAIL for null.
  HRESULT EditOwnBuffer(QORVizVertexBuffer* buffer);
  void Finish();

  std::unique_ptr<l_QORVizVertexBufferEditHelper> _bufferEdit;
  bool _updatesBounds = true;
};
