/*
 * Gives access to the geometry and attributes of a body through a composite of a ring. The
 * abstract class fixes the calls; the implementation below it stores no geometry of its own, just
 * a counted pointer to the neighbour whose rep is the body. Faces, isos and elements are addressed
 * by index and take an attribute set for an index, while the edges share one set.
 */
#pragma once

#include "composites/QORCompClassicRep.h"
#include "surfacic/QORSurfacicRep.h"

// The faces, edges, isoparametric lines and typed elements of a body; QORSurfacicRep tells what the
// operations do. Without a body they answer E_FAIL, null or 0, and take nothing over.
//
// It has the GUID of the mesh composite, so a ring holds only one of the two.
class QOR_EXPORT QORCompTopology : public QORSGComposite {
 public:
  using Attributes = QORGraphicAttributeSet;

  // The GUID has to stay equal to that of the mesh composite: with a different one, a ring would
  // accept both.
  static constexpr QORTraitRawInfo Trait() {
    return {"1425DE98-492E-4DBB-86BA-8847E37E4B01", QORTraitRawInfo::Single};
  }

  // Material comes in three forms: a list of applications, a single material or, in the shortest
  // overload, none.
  virtual HRESULT AddFace(QOR3DFaceGP* face, Attributes* attributes,
                          const list<QORMaterialApplication>& applications, QORMappingOperator* mapping) = 0;
  virtual HRESULT AddFace(QOR3DFaceGP* face, Attributes* attributes, QORGraphicMaterial* material,
                          QORMappingOperator* mapping) = 0;
  virtual HRESULT AddFace(QOR3DFaceGP* face, Attributes* attributes) = 0;
  // Succeeds even when the rep refuses.
  virtual HRESULT ReplaceFace(int index, QOR3DFaceGP* former, QOR3DFaceGP* face) = 0;
  virtual QOR3DFaceGP* GetFace(int index) const = 0;
  // Without a body this is 0, so a loop from 0 up to it asks for no face.
  virtual int GetNumberOfFaces() const = 0;
  virtual HRESULT SetFaceAttribut(int index, const Attributes& attributes) = 0;
  virtual HRESULT GetFaceAttribut(int index, Attributes& attributes) const = 0;

  // Takes no attributes, unlike AddFace and AddIso: SetEdgesAttribut sets them for the edges
  // together.
  virtual HRESULT AddEdge(QOR3DEdgeGP* edge) = 0;
  virtual QOR3DEdgeGP* GetEdge(int index) const = 0;
  virtual int GetNumberOfEdges() const = 0;
  virtual HRESULT SetEdgesAttribut(const Attributes& attributes) = 0;
  virtual HRESULT GetEdgesAttribut(Attributes& attributes) const = 0;

  // One iso is an array of `count` line primitives under one attribute set. For an iso of three
  // lines `count` is 3, and GetIso gives back the array under a single index, with its length in
  // `count`.
  virtual HRESULT AddIso(QOR3DLineGP** lines, Attributes* attributes, int count) = 0;
  virtual QOR3DLineGP** GetIso(int index, int* count) const = 0;
  virtual int GetNumberOfIsos() const = 0;
  virtual HRESULT SetIsoAttribut(int index, const Attributes& attributes) = 0;
  virtual HRESULT GetIsoAttribut(int index, Attributes& attributes) const = 0;

  virtual HRESULT AddElt(QORGeomType type, QORGraphicPrimitive* gp, Attributes* attributes) = 0;
  // Returns nothing, so the caller can't tell whether the element was taken; ReplaceElt gives a
  // result.
  virtual void SetElt(int index, QORGraphicPrimitive* gp) = 0;
  virtual HRESULT ReplaceElt(QORGeomType type, int index, QORGraphicPrimitive* gp) = 0;
  // An element is named in two ways, by type with index or by index alone. GetNumberOfElt needs a
  // type, so it gives the limit for the first way and not for the second.
  virtual QORGraphicPrimitive* GetElt(QORGeomType type, int index) = 0;
  virtual QORGraphicPrimitive* GetElt(int index) = 0;
  virtual QORGraphicPrimitive* GetEltByDIZId(QORGeomType type, unsigned id) = 0;
  virtual int GetNumberOfElt(QORGeomType type) const = 0;
  virtual int GetEltIndex(const QORGraphicPrimitive* gp) = 0;
  virtual int GetEltDimension(int index) = 0;
  virtual HRESULT SetEltAttribut(QORGeomType type, int index, const Attributes& attributes) = 0;
  virtual HRESULT SetEltAttribut(int index, const Attributes& attributes) = 0;
  virtual HRESULT GetEltAttribut(QORGeomType type, int index, Attributes& attributes) const = 0;
  virtual HRESULT GetEltAttribut(int index, Attributes& attributes) const = 0;
  virtual HRESULT SetGPSet(QORGeomGPSet* sets) = 0;
  virtual QORGeomGPSet* GetGPSet() = 0;
};

// The body is the rep of the classic-rep composite beside it.
class QOR_EXPORT QORCompTopologySurfacicRepImpl
    : public QORSGCompositeHost1<QORCompTopology, QORSGComposite> {
 public:
  HRESULT OnRingEvt(const QORRingEvt& event) override;

  // A pure virtual added to the interface needs an override here too, or this class turns abstract
  // and can't be created.
  HRESULT AddFace(QOR3DFaceGP* face, Attributes* attributes, const list<QORMaterialApplication>& applications,
                  QORMappingOperator* mapping) override;
  HRESULT AddFace(QOR3DFaceGP* face, Attributes* attributes, QORGraphicMaterial* material,
                  QORMappingOperator* mapping) override;
  HRESULT AddFace(QOR3DFaceGP* face, Attributes* attributes) override;
  HRESULT ReplaceFace(int index, QOR3DFaceGP* former, QOR3DFaceGP* face) override;
  QOR3DFaceGP* GetFace(int index) const override;
  int GetNumberOfFaces() const override;
  HRESULT SetFaceAttribut(int index, const Attributes& attributes) override;
  HRESULT GetFaceAttribut(int index, Attributes& attributes) const override;

  HRESULT AddEdge(QOR3DEdgeGP* edge) override;
  QOR3DEdgeGP* GetEdge(int index) const override;
  int GetNumberOfEdges() const override;
  HRESULT SetEdgesAttribut(const Attributes& attributes) override;
  HRESULT GetEdgesAttribut(Attributes& attributes) const override;

  HRESULT AddIso(QOR3DLineGP** lines, Attributes* attributes, int count) override;
  QOR3DLineGP** GetIso(int index, int* count) const override;
  int GetNumberOfIsos() const override;
  HRESULT SetIsoAttribut(int index, const Attributes& attributes) override;
  HRESULT GetIsoAttribut(int index, Attributes& attributes) const override;

  HRESULT AddElt(QORGeomType type, QORGraphicPrimitive* gp, Attributes* attributes) override;
  void SetElt(int index, QORGraphicPrimitive* gp) override;
  HRESULT ReplaceElt(QORGeomType type, int index, QORGraphicPrimitive* gp) override;
  QORGraphicPrimitive* GetElt(QORGeomType type, int index) override;
  QORGraphicPrimitive* GetElt(int index) override;
  QORGraphicPrimitive* GetEltByDIZId(QORGeomType type, unsigned id) override;
  int GetNumberOfElt(QORGeomType type) const override;
  int GetEltIndex(const QORGraphicPrimitive* gp) override;
  int GetEltDimension(int index) override;
  HRESULT SetEltAttribut(QORGeomType type, int index, const Attributes& attributes) override;
  HRESULT SetEltAttribut(int index, const Attributes& attributes) override;
  HRESULT GetEltAttribut(QORGeomType type, int index, Attributes& attributes) const override;
  HRESULT GetEltAttribut(int index, Attributes& attributes) const override;
  HRESULT SetGPSet(QORGeomGPSet* sets) override;
  QORGeomGPSet* GetGPSet() override;

 private:
  // Const, so that the getters can use it as well as the calls that change the body. The raw
  // pointer carries no reference.
  QORSurfacicRep* GetSurfacicRep() const;

  // Null until a neighbour is set. While it is held, the counted reference keeps the neighbour
  // alive, even if the ring has let go of it.
  QORCompositeTPtr<QORCompClassicRep> _classicRep;
};
