#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "System/QORHolder.h"
#include "surfacic/QOR3DGeomRep.h"
#include "surfacic/QORGeomGPSet.h"

class QORVisAppliedMaterial;
struct QORVizEditModeList_;

// The tessellated form of one modelled body. Attribute sets that are added belong to the rep and come from
// QORAllocateAttributes, or are null; a change of attributes or materials also goes to the alternate rep.
// Unless the caller sets a sphere after the last change, the rep computes one around all that it has.
// Primitives with indices beyond their vertices are refused.
//
// Either all faces lie in one vertex buffer, which is the compact form, or the rep is in edit mode, where the
// edit helpers accept its primitives. Picks and paths number the faces, then the edges, then the elements by
// type; isos and levels of detail have no number.
class QOR_EXPORT QORSurfacicRep : public QOR3DGeomRep {
  QORDeclareClass;

  static QORSurfacicRep* CreateRep();
  int IsSurfacic() const override { return 1; }
  unsigned GetSizeInBytes(int mode) override;

  // The buffer that the faces lie in, or null for edit mode. It takes a reference and changes no face.
  virtual void SetVertexBuffer(QORVizVertexBuffer* buffer);
  QORVizVertexBuffer* GetVertexBuffer() const override { return _buffer.get(); }
  virtual const float* GetVertices() const;
  // Counts floats.
  virtual int GetNumberOfVertices() const;
  virtual int EditMode() const { return !_buffer; }
  // Gives each face a buffer of its own, or welds all into one. What belongs to other reps too is copied
  // first where no edge lies on it; else, or when one is in edition, it fails and changes nothing. Either way
  // the vertices of a face may take another order.
  virtual HRESULT SetEditMode(int on);
  // Texture coordinates that frames have computed with a mapping operator go. The next frame does it again.
  void TakeHostTexturesBack();

  HRESULT AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes) override;
  // It stores copies of the applications, the last one on top, and references on material and operator.
  virtual HRESULT AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes,
                              const list<QORMaterialApplication>& applications, QORMappingOperator* mapping);
  virtual HRESULT AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes, QORGraphicMaterial* material,
                              QORMappingOperator* mapping);
  // The arrays stay the caller's, and all but the first may be null. E_FAIL when no face was taken.
  virtual HRESULT AddListOfGeomFaces(QORGraphicPrimitive** faces, Attributes** attributes, int count,
                                     QORGraphicMaterial** materials = nullptr,
                                     QORMappingOperator** mappings = nullptr);
  // A face that is refused stays the caller's. Edges keep to the points of the former one: replace them, too.
  HRESULT ReplaceFaceGP(int index, QOR3DFaceGP* former, QOR3DFaceGP* face);
  int GeomNumberOfFaces() const override { return _faces->GetSize(); }
  QOR3DFaceGP* GeomFace(int index) const override;
  HRESULT GetGeomFaceAttribut(int index, Attributes& attributes) const override;
  // A body shows all its faces: their show mode has no effect, while that of primitives of a QOR3DCustomRep
  // hides them.
  HRESULT SetGeomFaceAttribut(int index, const Attributes& attributes) override;
  // Those of the colour that covers most, from which edges take theirs; null without faces.
  virtual const Attributes* DominantAttribute() const;
  // All faces as one mesh with a normal for each vertex. Floats are counted, indices are float offsets, and
  // the caller frees the arrays.
  virtual HRESULT GroupFaces(float*& vertices, int& vertexFloats, float*& normals, int& normalFloats,
                             int*& triangles, int& triangleCount, int*& strips, int& stripCount,
                             int*& stripLengths, int*& fans, int& fanCount, int*& fanLengths) const;

  bool HasGeomFaceMaterials() const override;
  HRESULT GetGeomFaceMaterial(int index, QORGraphicMaterial*& material) const override;
  virtual HRESULT GetGeomFaceMaterial(int index, QORGraphicMaterial*& material, unsigned& inheritance) const;
  // In place of all that the face had; null leaves none.
  virtual HRESULT SetGeomFaceMaterial(int index, QORGraphicMaterial* material, unsigned inheritance);
  HRESULT GetGeomFaceMappingOperator(int index, QORMappingOperator*& mapping) const override;
  virtual HRESULT SetGeomFaceMappingOperator(int index, QORMappingOperator* mapping);
  HRESULT GetGeomFaceMaterialApplication(int index, QORMaterialApplication*& application) const override;
  HRESULT GetGeomFaceListOfMaterialApplication(int index,
                                               list<QORMaterialApplication>& applications) const override;
  // It stores a copy, whose materials show on the faces that have none of their own.
  virtual HRESULT AddGroupOfFacesWithMaterials(const QORGroupOfFacesWithMaterials* group);
  unsigned GetNumberOfGroups() const override;
  HRESULT GetGroupOfFacesWithMaterials(unsigned index, QORGroupOfFacesWithMaterials*& group) const override;
  // Both bring the rep into edit mode: each face needs coordinates of its own.
  void UpdateTextureCoordinates(QORMappingOperator* mapping) override;
  void UpdateTextureCoordinatesWithLegacy(QORMappingOperator* mapping, unsigned layer, unsigned inheritance,
                                          const QORUnicodeString& set) override;
  void SetIsValidTC(int valid) override;
  int GetIsValidTC() override;

  HRESULT AddGeomEdge(QORGraphicPrimitive* edge) override;
  int GeomNumberOfEdges() const override { return _edges->GetSize(); }
  QOR3DEdgeGP* GeomEdge(int index) const override;
  HRESULT GetGeomEdgesAttribut(Attributes& attributes) const override;
  HRESULT SetGeomEdgesAttribut(const Attributes& attributes) override;

  // For good: nothing edits, replaces or removes them. Lines that follow the surface are wires, which
  // AddGeomElt takes as QORWireEdge.
  HRESULT AddGeomIso(QOR3DLineGP** lines, Attributes* attributes, int count) override;
  int GeomNumberOfIsos() const override;
  QOR3DLineGP** GeomIso(int index, int* count) const override;
  HRESULT GetGeomIsoAttribut(int index, Attributes& attributes) const override;
  HRESULT SetGeomIsoAttribut(int index, const Attributes& attributes) override;

  HRESULT AddGeomElt(QORGeomType type, QORGraphicPrimitive* gp, Attributes* attributes) override;
  virtual HRESULT AddListOfGeomElts(QORGeomType type, QORGraphicPrimitive** gps, Attributes** attributes,
                                    int count);
  HRESULT ReplaceGeomElt(QORGeomType type, QORGraphicPrimitive* gp, int index) override;
  int GeomNumberOfElt(QORGeomType type) const override;
  QORGraphicPrimitive* GeomElt(QORGeomType type, int index) const override;
  virtual QORGraphicPrimitive* GeomEltByDIZId(QORGeomType type, unsigned id) const;
  HRESULT GetGeomEltAttribut(QORGeomType type, int index, Attributes& attributes) const override;
  HRESULT SetGeomEltAttribut(QORGeomType type, int index, const Attributes& attributes) override;
  // All typed elements. The rep takes the list over and deletes the one it had.
  virtual HRESULT SetGeomGPSet(QORGeomGPSet* sets);
  virtual QORGeomGPSet* GetGeomGPSet() const { return _elements.get(); }

  // Each is coarser than those before it. A sag that is negative or not finite is refused.
  virtual HRESULT AddLOD(QOR3DFaceGP* face, Attributes* attributes, float sag);
  HRESULT ReplaceLOD(int level, QOR3DFaceGP* former, QOR3DFaceGP* face);
  int NumberOfLODs() const override;
  QOR3DFaceGP* LODFace(int level) const override;
  float LODSag(int level) const override;
  HRESULT GetLODFaceAttribut(int level, Attributes& attributes) const override;
  HRESULT SetLODFaceAttribut(int level, const Attributes& attributes) override;

  // By the numbers of picks and paths.
  QORGraphicPrimitive* GetGeomElement(int index) override;
  int GetGeomIndex(const QORGraphicPrimitive* gp) override;
  // The place of a face takes only a face, that of an edge only an edge.
  virtual void SetGeomElement(int index, QORGraphicPrimitive* gp);
  virtual HRESULT GetGraphicAttribut(int index, Attributes& attributes) const;
  virtual HRESULT SetGraphicAttribut(int index, const Attributes& attributes);
  // From 0 for a point to 3 for a volume; -1 when there is none or it is unknown.
  int GetGPDimension(int index) const;

  // Merge faces, the edges or lines of a type, and the plain edges. Until the next change, frames that take
  // no draw information get the merged ones; picks never do. E_FAIL for what can't be merged: faces with
  // materials or of more than 20 looks, lines that differ in kind or look. The first of the two for types is
  // for those with one attribute set for all.
  HRESULT RenderVBO_UpdateFaces(QORRender& render);
  HRESULT RenderVBO_UpdateEdgeOneGAForAll(QORGeomType type);
  HRESULT RenderVBO_UpdateEdgeOneGAPreEdge(QORGeomType type);
  HRESULT RenderVBO_UpdateDMUEdge();
  void DropDerived(bool isOtherShape) override;

  void ComputeBoundingElement(int show) override;
  // Made when it is first asked for.
  QOROutlineBuilder* GetOutlineBuilder() override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  // For renders that have seen by themselves that the rep is shown.
  void DrawElements(QORRender& render);
  // Whether all its primitives are wanted, and it has no isos, levels, materials on faces or merged forms.
  bool HasOnly(bool (*isWanted)(const QORGraphicPrimitive*)) const;

 protected:
  QORSurfacicRep();
  ~QORSurfacicRep() override;

  virtual void DrawPath_Legacy(QORRender& render, int inside, QORRepPath& path);

 private:
  friend class SurfacicRepForm;
  class Painter;
  struct Extras;
  static constexpr int NotComputed = -2;

  struct Place {
    QORGraphicPrimitive* GetGP() const { return set && index < set->GetSize() ? set->GetGP(index) : nullptr; }
    bool HasOwnAttributes() const { return set->WithGAS() || set->WithNotStreamedGas(); }
    // Null when it has none.
    Attributes* FindAttributes() const {
      return !set ? nullptr : HasOwnAttributes() ? set->GetGAS(index) : set->GetGAS();
    }

    QORGeomGPSet* set = nullptr;
    int index = 0;
  };

  Extras& NeedExtras();
  QORGeomGPSet* FindSet(QORGeomType type) const { return _elements ? _elements->Get(type) : nullptr; }
  QORGeomGPSet* FindIso(int index) const;
  QORGeomGPSet* FindLevels() const;
  // What the face shows, also when only a group gives it.
  QORVisAppliedMaterial* FindMaterials(int face) const;
  QORVisAppliedMaterial* FindOwnMaterials(int face) const;
  QORVisAppliedMaterial& NeedMaterials(int face);
  void TakeGroup(std::unique_ptr<QORGroupOfFacesWithMaterials> group);
  static void MaterialsEdited(void* body, bool areOthers);
  // In the order of the numbering; null after the last.
  QORGeomGPSet* GetSetAfter(const QORGeomGPSet& set) const;
  Place Locate(int index) const;
  bool Fits(const QORGeomGPSet& set, const QORGraphicPrimitive* gp) const;

  // These three tell nobody: their callers end with ContentChanged.
  HRESULT Append(QORGeomGPSet& set, QORGraphicPrimitive* gp, Attributes* attributes);
  HRESULT AppendFace(QORGraphicPrimitive* face, Attributes* attributes, QORGraphicMaterial* material,
                     QORMappingOperator* mapping);
  HRESULT AppendElement(QORGeomType type, QORGraphicPrimitive* gp, Attributes* attributes);
  // After success; answers the result.
  HRESULT ContentChanged(HRESULT result = S_OK);
  HRESULT Replace(Place place, QORGraphicPrimitive* gp);
  static HRESULT GetAttributes(Place place, Attributes& attributes);
  HRESULT SetAttributes(Place place, const Attributes& attributes);
  // Makes the change on the alternate rep and on the one of that, then on this one.
  HRESULT ChangeWithAlternate(auto&& change);
  HRESULT MergeLines(const QORGeomGPSet* set, bool sameAttribute);

  std::vector<QORVizEditModeList_> ListFaces() const;
  HRESULT ExplodeGeometry(int redraw);
  HRESULT StripGeometry(int redraw);
  void BuffersChanged();

  const std::unique_ptr<QORGeomGPSet> _faces;
  const std::unique_ptr<QORGeomGPSet> _edges;
  std::unique_ptr<QORGeomGPSet> _elements;
  QORHolder<QORVizVertexBuffer> _buffer;
  // As a unique_ptr, but a frame may make them while other threads look.
  struct OwnExtras {
    ~OwnExtras();
    Extras* Get() const { return extras.load(std::memory_order_acquire); }
    Extras* operator->() const { return Get(); }
    explicit operator bool() const { return Get(); }
    std::atomic<Extras*> extras{nullptr};
  } _extras;
  mutable std::atomic<int> _dominantFace{NotComputed};  // renders on several threads ask
};
