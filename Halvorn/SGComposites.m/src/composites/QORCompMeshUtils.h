#pragma once

#include <vector>

#include "composites/QORCompMesh.h"

class QOR3DCanonicalRep;
class QOR3DCustomRep;
class QOR3DRep;
class QORIOBuffer;
class QORSurfacicRep;

// Turns the geometry of reps into mesh composites, and those into text.
//
// Faces become triangles in which equal positions are one vertex and equal normals one normal, numbered as
// they are met. E_INVALIDARG for null; E_FAIL for a rep of another class, without triangles, or with indices
// outside its arrays.
class QOR_EXPORT QORCompMeshUtils {
 public:
  using MeshPtr = QORCompositeTPtr<QORCompMesh>;

  // Any of the reps below but a custom one. It also gives the mesh its type.
  static HRESULT ImportRep(QORRep* rep, const MeshPtr& mesh);
  // Any of them; appends new meshes.
  static HRESULT ImportRep(QORRep* rep, std::vector<MeshPtr>& meshes);

  static HRESULT ImportSurfacicRep(QORSurfacicRep* rep, const MeshPtr& mesh);
  static HRESULT ImportCanonicalRep(QOR3DCanonicalRep* rep, const MeshPtr& mesh);
  // These take the rep's first geometric elements: the six sides, which keep their own vertices, or the
  // finest level.
  static HRESULT ImportCuboidRep(QOR3DRep* rep, const MeshPtr& mesh);
  static HRESULT ImportCylinderRep(QOR3DRep* rep, const MeshPtr& mesh);
  static HRESULT ImportCurvedPipeRep(QOR3DRep* rep, const MeshPtr& mesh) {
    return ImportCylinderRep(rep, mesh);
  }
  // One mesh for each face and line. A primitive that gives none makes it fail, but the others are appended.
  static HRESULT ImportCustomRep(QOR3DCustomRep* rep, std::vector<MeshPtr>& meshes);

  // Append to the buffer. Of lines only the points are written.
  static HRESULT DumpAsObjFile(const MeshPtr& mesh, const QORCompositeTPtr<QORIOBuffer>& buffer);
  static HRESULT DumpAsPLYFile(const MeshPtr& mesh, const QORCompositeTPtr<QORIOBuffer>& buffer);
};
