#pragma once

#include <vector>

#include "graph/VisAttribute.h"
#include "primitives/VisPrimitive.h"
#include "reps/QOR3DRep.h"

// Leaf that holds primitives of the render engine, each with its attributes, in drawing order. Its bounding
// sphere is empty until it is set.
class QOR_EXPORT VisPrimitiveGroupRep : public QOR3DRep {
  QORDeclareClass;

  static VisPrimitiveGroupRep* CreateRep();
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QOR3DRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG3DPrimitiveGroup* GetIVisSG3DPrimitiveGroup() const;

  // The rep takes over the caller's reference on the primitive, and gives it back when that is removed.
  virtual void AddVisPrimitive(VisPrimitive* primitive, const VisAttribute& attribute);
  virtual void RemoveVisPrimitive(VisPrimitive* primitive);
  virtual int GetVisPrimitiveSize() const { return static_cast<int>(_entries.size()); }
  // With a reference for the caller; null outside the list.
  virtual VisPrimitive* GetVisPrimitive(int index) const;

  // An entry is the index of a primitive. E_FAIL outside the list.
  HRESULT GetPrimitiveAttribute(const void* entry, _VisAttributeID id, _VisDataType type, void* value) const;
  HRESULT SetPrimitiveAttribute(const void* entry, _VisAttributeID id, _VisDataType type, void* value);

  void DrawShading(QORRender& render, int inside) override;

 protected:
  VisPrimitiveGroupRep();
  ~VisPrimitiveGroupRep() override;

 private:
  friend class PrimitiveGroupForm;

  struct Entry {
    QORHolder<VisPrimitive> primitive;
    QORHolder<VisAttribute> attribute;
  };

  VisAttribute* FindAttribute(const void* entry) const;

  std::vector<Entry> _entries;
};
