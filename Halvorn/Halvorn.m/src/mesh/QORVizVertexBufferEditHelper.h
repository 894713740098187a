#pragma once

#include <memory>

#include "graph/QORRepWeakRef.h"
#include "mesh/l_QORVizVertexBufferEditHelper.h"

// The answer to whether a vertex buffer may be changed where it lies.
enum VBEditAuthorization : int {
  VBEditAllowed = 0,
  VBEditNoBufferOrRep = 1,
  VBEditNotInRep = 2,
  VBEditShared = 3,
  VBEditFaceShared = 4,
  VBEditRepNotInEditMode = 5,
  VBEditAlreadyInEdition = 6
};

// Changes the arrays of a vertex buffer, which is marked as in edition while the helper is attached:
//   QORVizVertexBufferEditHelper edit;
//   if (SUCCEEDED(edit.Reset(buffer, rep))) edit.GetVertices()[0] = 1;
// Detaching drops what renders have cached of the rep, and its bounds follow.
// Without a buffer, or on one that is not mutable, it answers E_FAIL, null and 0.
class QOR_EXPORT QORVizVertexBufferEditHelper {
 public:
  QORVizVertexBufferEditHelper() = default;
  ~QORVizVertexBufferEditHelper() { Detach(); }

  // A buffer that a face holds needs the rep of that face.
  static VBEditAuthorization IsEditionPossible(QORVizVertexBuffer* buffer, QORRep* rep);
  // Null detaches. After a refusal everything is as before.
  HRESULT Reset(QORVizVertexBuffer* buffer, QORRep* rep);
  QORVizVertexBuffer* GetBuffer() const { return _letter ? _letter->GetBuffer() : nullptr; }

  // As the operations of QORVizVertexBuffer. Arrays are copied, a set is taken over.
  HRESULT Allocate(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension, int uv,
                   int tangents, int zeroFill);
  HRESULT EnsureCapacity(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension,
                         int uv, int tangents);
  HRESULT SetTextures(const float* textures, int textureDimension);
  HRESULT SetUV(const float* uv);
  HRESULT AddTextureCoordinateSet(const QORVisTextureCoordinateSet* set);
  void Empty();

  unsigned GetNumberOfVertices() const { return _letter ? GetBuffer()->GetNumberOfVertices() : 0; }
  unsigned GetNumberOfNormals() const { return _letter ? GetBuffer()->GetNumberOfNormals() : 0; }
  unsigned GetNumberOfTextures() const { return _letter ? GetBuffer()->GetNumberOfTextures() : 0; }
  unsigned GetNumberOfTextureCoordinates() const {
    return _letter ? GetBuffer()->GetNumberOfTextureCoordinates() : 0;
  }
  unsigned GetNumberOfUV() const { return _letter ? GetBuffer()->GetNumberOfUV() : 0; }
  unsigned GetNumberOfTangents() const { return _letter ? GetBuffer()->GetNumberOfTangents() : 0; }
  unsigned GetNumberOfBinormals() const { return _letter ? GetBuffer()->GetNumberOfBinormals() : 0; }
  unsigned GetNumberOfExtraTextureCoordinateSets() const {
    return _letter ? GetBuffer()->GetNumberOfExtraTextureCoordinateSets() : 0;
  }

  float* GetVertices() const { return _letter ? _letter->GetVertices() : nullptr; }
  float* GetNormals() const { return _letter ? _letter->GetNormals() : nullptr; }
  float* GetTextures() const { return _letter ? _letter->GetTextures() : nullptr; }
  float* GetUV() const { return _letter ? _letter->GetUV() : nullptr; }
  float* GetTangents() const { return _letter ? _letter->GetTangents() : nullptr; }
  float* GetBinormals() const { return _letter ? _letter->GetBinormals() : nullptr; }
  float* GetBarTangent1() const { return _letter ? _letter->GetBarTangent1() : nullptr; }
  float* GetBarTangent2() const { return _letter ? _letter->GetBarTangent2() : nullptr; }
  QORVisTextureCoordinateSet* GetExtraTextureCoordinateSet(unsigned index) const;
  QORVisTextureCoordinateSet* GetTextureCoordinateSet(const QORUnicodeString& identifier) const;

 protected:
  friend class QOR3DFaceGPEditHelper;
  // For the caller to delete. Null for a buffer that is shared, in edition or not mutable.
  static l_QORVizVertexBufferEditHelper* l_GetImplForFaceEditHelper(QORVizVertexBuffer* buffer);

 private:
  void Detach();

  std::unique_ptr<l_QORVizVertexBufferEditHelper> _letter;
  QORRep_WR _rep;
};
