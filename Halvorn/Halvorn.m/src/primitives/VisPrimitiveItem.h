#pragma once

#include <optional>
#include <vector>

#include "Engine/IVisSG.h"
#include "Engine/VisCore.h"
#include "System/QORHolder.h"

// One index set of a VisPrimitive, read vertex by vertex. It borrows the vertices: the primitive outlives it.
//
// With restarts, the number of vertices includes the markers, but vertex k is the k-th index that is none.
class QOR_EXPORT VisPrimitiveItem final : public VisSGPrimitiveItem {
 public:
  // Without indices the vertices follow one another.
  VisPrimitiveItem(VisIndicesDescription* indices, VisVerticesDescription* vertices, unsigned drawType);

  unsigned GetConnectivityType() override { return _drawType; }
  unsigned GetNumberOfVertices() override { return _count; }
  HRESULT GetVertexComponent(unsigned vertex, _VisVertexComponent component, _VisDataType type,
                             void* value) override;
  HRESULT GetVisDataTypeComponent(_VisVertexComponent component, _VisDataType& type) override;

  // For each restart marker, rising, the number of the vertex that follows it.
  const std::vector<unsigned>& GetRestarts();

 private:
  // Null unless all of them lie in memory.
  const uint8_t* GetIndices() const;
  unsigned ReadIndex(const uint8_t* indices, unsigned position) const;

  unsigned _count = 0;
  unsigned _offset = 0;
  _VisDataType _indexType = VisDataType_UInt32;
  unsigned _drawType;
  std::optional<std::vector<unsigned>> _restarts;
  QORHolder<VisRawBuffer> _indexBuffer;
  VisVerticesDescription* _vertices;
};
