#pragma once

#include "graph/QORGPSlots.h"
#include "reps/QOR3DRep.h"

class IVisSG3DPrimitiveGroup;

// Leaf that holds primitives, each with its attributes, in drawing order.
//
// The rep takes over the caller's reference on a primitive that is added, and hands it back with one that is
// removed or replaced. Primitives in edition are refused. The bounding sphere is infinite until it is set:
// without it the rep is never culled, "fit all" doesn't look at it, and boxes leave it out.
// QORGetSphereAround makes one of points.
class QOR_EXPORT QOR3DCustomRep : public QOR3DRep {
  QORDeclareClass;

  static QOR3DCustomRep* CreateRep();
  static QOR3DCustomRep* CreateRep(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes);
  QOR3DCustomRep(const QOR3DCustomRep&) = delete;
  QOR3DCustomRep& operator=(const QOR3DCustomRep&) = delete;
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QOR3DRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG3DPrimitiveGroup* GetIVisSG3DPrimitiveGroup() const;
  void Destroy() override;
  unsigned GetSizeInBytes(int mode) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

  // A primitive that has a reference on the rep keeps both alive for ever; with a QORRep_WR it doesn't. As it
  // ends, only LockRep tells whether the rep is still whole: what somebody held beyond its deletion isn't.
  virtual HRESULT AddGP(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes);
  // All or none. The attribute sets come from malloc, one each, and are taken over.
  HRESULT AddListOfGPs(QORGraphicPrimitive** gps, QORGraphicAttributeSet** attributes, int count);
  // Both work on the last slot that holds the primitive.
  virtual HRESULT RemoveGP(QORGraphicPrimitive* gp);
  virtual HRESULT Modify(QORGraphicPrimitive* oldGP, QORGraphicPrimitive* newGP,
                         const QORGraphicAttributeSet* attributes = nullptr);
  virtual int GetGPSize() const;
  // Null outside the list.
  virtual QORGraphicPrimitive* GetGP(int index) const;
  virtual HRESULT GetAttribut(int index, QORGraphicAttributeSet& attributes) const;
  virtual HRESULT SetAttribut(int index, const QORGraphicAttributeSet& attributes);
  // All at once; they lie elsewhere after an edit.
  std::span<const QORGPSlot> GetSlots() const { return Slots().GetAll(); }

  // Whether all primitives can become draw information. With the environment variable
  // VisSGObserver_3DCustomRep_GP at 1 those that are painted over everything can't; at 2 a marker can all the
  // same, when it is alone.
  bool AreGPsCompilable() const;

  // Also sets the primitives.
  void SetPickMode(unsigned unpickable) override;
  void UpdateTextureCoordinates(QORMappingOperator* mapping) override;
  QORGraphicPrimitive* GetGeomElement(int index) override;
  int GetGeomIndex(const QORGraphicPrimitive* gp) override;
  void ListGeometry(QORRepGeometry& geometry) override;

  void SetBoundingElement(const QOR3DBoundingSphere& sphere) override;
  void FollowPoints(const float* points, int count) override;
  void ComputeBoundingElement(int show) override;
  void FetchContent() const override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  vDrawInformation* GetDrawInformation() override;

 protected:
  QOR3DCustomRep();
  QOR3DCustomRep(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes);
  QOR3DCustomRep(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes,
                 QORModelIdentificator& identificator, void* unused);
  ~QOR3DCustomRep() override;

  // In place, for derived reps.
  const QORGraphicAttributeSet& GetAttribut(int index) const;

  // A step of DrawPath, once the render has entered the rep, which may change the view mode.
  virtual void DrawContentOnPath(QORRender& render, const QORRepPath& path);

  // An object of a derived rep that goes with it.
  class Extension {
   public:
    virtual ~Extension() = default;
  };

 private:
  class Road;

  QORGPSlots Slots() const {
    QOR3DCustomRep& self = const_cast<QOR3DCustomRep&>(*this);
    return {self._count, self._slots};
  }
  bool IsGPCompilable(int index) const;
  // After the slots from `first` on, so many, got their content, and perhaps others lost theirs.
  void UpdateSupport(int first, int count, bool hasLost);

  bool IsLeftOut(const QORRender& render, const QORGraphicPrimitive& gp) const;
  bool IsClippedAway(QORRender& render) const;
  void LookForOutlines(QORRender& render);
  enum class Surfaces { Shown, AsEdges, LeftOut };
  void DrawGPs(QORRender& render, const Road& road, Surfaces surfaces) const;
  void DrawByKind(QORRender& render, const Road& road);
  void DrawGPsOnPath(QORRender& render, const Road& road, const QORRepPath& path) const;

  void OutgrowBounds();
  void TellChange(std::span<QORGraphicPrimitive* const> added, std::span<QORGraphicPrimitive* const> removed);

  int32_t _count = 0;
  QORGPSlotStorage _slots;

 protected:
  Extension* _extension = nullptr;
};
