#pragma once

#include <vector>

#include "graph/VisAttribute.h"
#include "primitives/VisPrimitive.h"
#include "reps/QOR3DRep.h"

class QORPickingSelectionRender;
class VisPickingAlgorithm;

// Leaf that holds primitives of the render engine, each with its attributes, in drawing order. Its bounding
// sphere is empty until it is set.
class QOR_EXPORT VisPrimitiveGroupRep : public QOR3DRep {
  QORDeclareClass;

  static VisPrimitiveGroupRep* CreateRep();
  static VisPrimitiveGroupRep* CreateRep(VisPrimitive* primitive, const VisAttribute& attribute);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QOR3DRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG3DPrimitiveGroup* GetIVisSG3DPrimitiveGroup() const;
  void Destroy() override;

  // The rep takes over the caller's reference on the primitive, and gives it back when that is removed or
  // replaced; both mean its last entry. Without an attribute, Modify keeps that of the entry.
  virtual void AddVisPrimitive(VisPrimitive* primitive, const VisAttribute& attribute);
  virtual void RemoveVisPrimitive(VisPrimitive* primitive);
  virtual void Modify(VisPrimitive* oldPrimitive, VisPrimitive* newPrimitive,
                      VisAttribute* attribute = nullptr);
  virtual int GetVisPrimitiveSize() const { return static_cast<int>(_entries.size()); }
  // Both with a reference for the caller. Outside the list: null, and the first attribute or else the
  // default.
  virtual VisPrimitive* GetVisPrimitive(int index) const;
  virtual VisAttribute* GetAttribut(int index) const;

  // The same as IVisSG3DPrimitiveGroup has it: an entry is an index, and the rep takes references of its own.
  HRESULT StartIteration(void*& state) const;
  HRESULT GetNext(void*& state, void*& entry) const;
  HRESULT EndIteration(void*& state) const;
  HRESULT GetPrimitive(const void* entry, IVisSGPrimitive*& primitive) const;
  HRESULT GetPrimitiveAttribute(const void* entry, _VisAttributeID id, _VisDataType type, void* value) const;
  HRESULT SetPrimitiveAttribute(const void* entry, _VisAttributeID id, _VisDataType type, void* value);
  HRESULT AddPrimitive(IVisSGPrimitive* primitive, void*& entry);
  HRESULT RemovePrimitive(IVisSGPrimitive* primitive);

  // Also sets the primitives.
  void SetPickMode(unsigned unpickable) override;
  // Picks in place of the tests of the geometry. The rep keeps a reference; null is none.
  void SetPickingAlgorithm(VisPickingAlgorithm* algorithm);
  void SetBoundingElement(const QOR3DBoundingSphere& sphere) override;
  // With the buffers of its primitives and instances, each once.
  unsigned GetSizeInBytes(int mode) override;

  // Also tells the observers.
  void ClearDrawInformation();
  vDrawInformation* GetDrawInformation() override;
  int IsOkToDraw(QORRender&, int) override { return 1; }
  // With all instances, as far as it lies in memory.
  void ListGeometry(QORRepGeometry& geometry) override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;

 protected:
  VisPrimitiveGroupRep();
  ~VisPrimitiveGroupRep() override;

 private:
  friend class PrimitiveGroupForm;

  struct Entry {
    QORHolder<VisPrimitive> primitive;
    QORHolder<VisAttribute> attribute;
  };

  // Null where there is none.
  const Entry* FindEntry(int index) const;
  Entry* FindLastEntry(const VisPrimitive* primitive);
  void FollowInstanceCount(int index);
  void PickByAlgorithm(QORRender& render);
  void PlaceByAlgorithm(QORPickingSelectionRender& render);
  void DrawCompiled(QORRender& render);
  void DrawEntries(QORRender& render);
  void DrawEntriesOnPath(QORRender& render, const QORRepPath& path);

  std::vector<Entry> _entries;
  QORHolder<VisPickingAlgorithm> _pickingAlgorithm;
};
