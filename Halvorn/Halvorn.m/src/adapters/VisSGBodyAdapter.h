#pragma once

#include "adapters/VisSG3DNodeAdapter.h"

class QORVizVertexBuffer;

// Base of the adapters of bodies. The item is the state of the iteration: it stands for the element that came
// last.
class QOR_EXPORT VisSGBodyAdapter : public VisSG3DNodeAdapter<IVisSG3DBody> {
 public:
  HRESULT StartIteration(void*& state) override;
  HRESULT GetNext(void*& state, void*& item) override;
  HRESULT EndIteration(void*& state) override;
  HRESULT GetPrimitive(void* item, IVisSGPrimitive*& primitive) override;
  HRESULT GetPrimitiveAttribute(void* item, _VisAttributeID id, _VisDataType type, void* value) override;
  HRESULT Visit(VisSGVisitor& visitor, bool& goOn) override;

 protected:
  // Kinds from 0 on are the types of typed elements; the last two are these.
  static constexpr int FaceKind = 10, EdgeKind = 11;

  struct Cursor {
    unsigned set = 0, index = 0;    // how far the derived class has come
    const void* element = nullptr;  // a graphic or a packed primitive
    QORGraphicAttributeSet attributes;
    QORVizVertexBuffer* vertices = nullptr;  // for a packed one that knows none
    bool isAtEnd = false;
  };

  // Describes the next element in the cursor, or leaves it without one.
  virtual void Advance(Cursor& cursor) = 0;
};

// Of a surfacic rep, and of a wire, which has boundary points and wire edges only.
class QOR_EXPORT VisSGGeomRepAdapter final : public VisSGBodyAdapter {
 public:
  HRESULT GetNumberOfElements(int kind, unsigned& count) override;
  HRESULT GetElement(int kind, unsigned index, IVisSGPrimitive*& primitive) override;

 private:
  void Advance(Cursor& cursor) override;
};

// Sets, and the primitives of each, come from the last to the first.
class QOR_EXPORT VisSGVertexBufferRepAdapter final : public VisSGBodyAdapter {
 public:
  HRESULT GetNumberOfElements(int kind, unsigned& count) override;
  HRESULT GetElement(int kind, unsigned index, IVisSGPrimitive*& primitive) override;
  // Coarse bodies show visitors what they refine to.
  HRESULT Visit(VisSGVisitor& visitor, bool& goOn) override;

 private:
  void Advance(Cursor& cursor) override;
};

// The wire edge comes first, then the points at its ends.
class QOR_EXPORT VisSGVizMonoWireRepAdapter final : public VisSGBodyAdapter {
 public:
  HRESULT GetNumberOfElements(int kind, unsigned& count) override;
  HRESULT GetElement(int kind, unsigned index, IVisSGPrimitive*& primitive) override;

 private:
  void Advance(Cursor& cursor) override;
};
