#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "System/QORHandler.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "visit/VisSGValue.h"
#include "visit/VisSGVisitorStrategyDefine.h"

class IVisSGFilter;
class VisSGStrategy;

// Where a walk stands: what it has inherited down to the object under visit, and the vertices of the element.
// Nodes and primitives write it, operating visitors and filters read it. Whatever a node or a primitive
// changes is undone when its visit ends.
class QOR_EXPORT VisSGVisitorContext {
 public:
  enum VisitorPrimitiveItemType { NoItem = 0, PointItem = 1, LineItem = 2, TriangleItem = 3 };

  VisSGVisitorContext();
  VisSGVisitorContext(const VisSGVisitorContext&) = delete;
  VisSGVisitorContext& operator=(const VisSGVisitorContext&) = delete;

  // The strategies stay the caller's.
  HRESULT SetStrategy(const VisSGVisitorStrategyDefine& define,
                      std::span<const std::unique_ptr<VisSGStrategy>> strategies);
  HRESULT GetStrategy(VisSGVisitorStrategyDefine& define) const;
  // Both go to the strategies of the filter's kind, if there are any.
  HRESULT AddFilter(IVisSGFilter& filter);
  HRESULT RemoveFilter(IVisSGFilter& filter);

  // Types and ranges are those of a graphic attribute set. VisAttributeID_RepValue is an inheritance mode:
  // while it imposes a colour, a line type or a thickness, setting those does nothing; the mode 0 lifts that.
  // VisAttributeID_Matrix comes on top of the matrices above it. The identifiers from 15 on, and 12, take any
  // value, but only 15, as a matrix, and 20 to 23 can be read.
  HRESULT SetAttribute(_VisAttributeID id, _VisDataType type, const void* value);
  HRESULT GetAttribute(_VisAttributeID id, _VisDataType type, void* value) const;
  // Both getters fail while there is none.
  HRESULT GetLocalToGlobalMatrix(QOR4x4Matrix& matrix) const;
  HRESULT SetBoundingElement(const QOR3DBoundingSphere& sphere);
  HRESULT GetBoundingElement(QOR3DBoundingSphere& sphere) const;
  // The modeller's, of the primitive.
  HRESULT SetId(unsigned id);
  HRESULT GetId(unsigned& id) const;

  // Another type drops all components. A getter fails for elements of another type than its own.
  HRESULT SetPrimitiveItemType(VisitorPrimitiveItemType type);
  HRESULT SetPointComponent(_VisVertexComponent component, _VisDataType type, const void* a);
  HRESULT SetLineComponent(_VisVertexComponent component, _VisDataType type, const void* a, const void* b);
  HRESULT SetTriangleComponent(_VisVertexComponent component, _VisDataType type, const void* a, const void* b,
                               const void* c);
  HRESULT GetPointComponent(_VisVertexComponent component, _VisDataType type, void* a) const;
  HRESULT GetLineComponent(_VisVertexComponent component, _VisDataType type, void* a, void* b) const;
  HRESULT GetTriangleComponent(_VisVertexComponent component, _VisDataType type, void* a, void* b,
                               void* c) const;

 private:
  friend class VisSGVisitor;

  // What is saved whole with each level.
  struct State {
    uint32_t lockMask = 0;
    unsigned id = 0;
    QORHandler<QOR4x4Matrix> localToGlobal;  // never changed in place
    std::optional<QOR3DBoundingSphere> sphere;
  };
  struct Memento {
    State state;
    size_t firstChange;
  };

  void PushMemento() { _mementos.push_back({_state, _changes.size()}); }
  void PopMemento();

  bool IsLocked(_VisAttributeID id) const;
  void Store(int id, _VisDataType type, const void* value);
  HRESULT SetColor(_VisDataType type, const void* value);
  void SetInheritanceMode(const void* value);
  void SetMatrix(_VisDataType type, const void* value);
  HRESULT GetChannel(int id, int kind, void* value, int component) const;
  HRESULT SetComponent(_VisVertexComponent component, _VisDataType type,
                       std::initializer_list<const void*> values);
  HRESULT GetComponent(_VisVertexComponent component, _VisDataType type,
                       std::initializer_list<void*> values) const;

  VisSGVisitorStrategyDefine _define;
  std::span<const std::unique_ptr<VisSGStrategy>> _strategies;
  State _state;
  std::array<VisSGValue, VisAttributeID_InstanceBuffer + 1> _attributes;
  std::vector<Memento> _mementos;
  std::vector<std::pair<int, VisSGValue>> _changes;  // attributes as they were before
  VisitorPrimitiveItemType _itemType = NoItem;
  std::array<VisSGValue, VisVertexComponent_Custom3 + 1> _components;
};
