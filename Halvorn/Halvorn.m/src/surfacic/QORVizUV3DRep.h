#pragma once

#include <cfloat>

#include "mesh/QORVizVertexBufferRep.h"

class QORVizRefinementLevel;

// Tells a render whether to refine the UV primitives that follow, and how many pixels their coarse mesh is
// off at the front of the sphere: one number for a whole body, so that its faces stay joined. E_FAIL without
// a 3D viewpoint. With UVNoDirectDraw in the environment it does nothing.
HRESULT QORVizActivateRefinement(QORRender& render, const QOR3DBoundingSphere& sphere, float mesh0Quality,
                                 int inside);

// Through the refiner of the process; E_FAIL without one.
HRESULT QORVizRefine(const QORVizRefinementLevel& input, unsigned level, QORVizRefinementLevel& output);

// A body of UV primitives. It keeps only their coarse mesh, "mesh 0": renders refine it when the eye is near.
class QOR_EXPORT QORVizUV3DRep : public QORVizVertexBufferRep {
  QORDeclareClass;

  static QORVizUV3DRep* CreateRep();
  static QORVizUV3DRep* CreateRep(QORVizVertexBuffer* buffer, unsigned count, QORVizPrimitiveSet** sets);

  // How far mesh 0 lies from the shape. Until it is set, the body is refined only within a unit of the eye.
  float GetMesh0Quality() const { return _mesh0Quality; }
  void SetMesh0Quality(float quality) { _mesh0Quality = quality; }
  // It keeps the first.
  void SetQualities(unsigned count, const float* qualities);
  int ActivateRefinement(QORRender& render, int inside) override;
  // Refined, if there is a refiner.
  void ListGeometry(QORRepGeometry& geometry) override;
  // All but its points and isoparametric lines, once; the rep stays as it is.
  HRESULT RefineToLevel(unsigned level, QORVizRefinementLevel& output) const;
  // The first level that is as exact, as far as levels go.
  unsigned FindLevelForSag(float sag) const;

  // Each gives all faces vertices of their own, once: in one new buffer, or in one for each face. The second
  // keeps the rep's buffer only for what lies on no face. S_FALSE without faces; E_FAIL, and no change, for
  // indices outside the buffer. Frames, picks and measurements call the first one below a mapping operator:
  // who edits vertices by their numbers calls it before, and reads them then.
  HRESULT Explode() override;
  virtual HRESULT RealExplode();
  // Without an operator it computes only the tangents.
  void UpdateTextureCoordinates(QORMappingOperator* mapping) override;
  // Of the primitive with this identifier: faces come first, then plain edges, then the other types.
  virtual HRESULT GetIndex(uint32_t id, unsigned& index);

  // Kept for older callers: the rep stores no refined levels.
  unsigned GetNbRefinementLevel() const { return 0; }
  unsigned GetRefinementLevel() const { return ~0u; }
  bool NeedsRefinement(unsigned) const { return true; }
  HRESULT GetRefinedLevel(unsigned, QORVizRefinementLevel&, float&) const { return S_OK; }
  HRESULT SetRefinedLevel(unsigned, QORVizRefinementLevel&, float) { return S_OK; }
  HRESULT ClearRefinement(unsigned) { return S_OK; }
  HRESULT ClearAllRefinements() { return E_FAIL; }
  HRESULT GetNeededLevel(float, float, unsigned&, float&) const { return E_FAIL; }
  void SetApplicativeData(void*) {}
  void* GetApplicativeData() const { return nullptr; }
  void SetDebugRep(QORRep*) {}

 protected:
  QORVizUV3DRep() = default;
  ~QORVizUV3DRep() override;

 private:
  void FreeIndexedMarkers();

  float _mesh0Quality = FLT_MAX;
};
