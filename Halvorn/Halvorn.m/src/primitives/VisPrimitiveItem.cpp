/*
 * Reads one index set vertex by vertex: a vertex number becomes a position among the indices, and
 * the index found there picks the value in the vertices description. The constructor fetches the
 * count and the index buffer. Later reads go through GetIndices, which checks the range, and then
 * ReadIndex, which relies on that check. Restart markers are looked for once, on first need, and
 * shift the vertex numbers after them.
 */
#include "primitives/VisPrimitiveItem.h"

#include <algorithm>
#include <cstring>

VisPrimitiveItem::VisPrimitiveItem(VisIndicesDescription* indices, VisVerticesDescription* vertices,
                                   unsigned drawType)
    : _drawType(drawType), _vertices(vertices) {
  // The holder takes over the reference to the buffer. Without indices the count is that of the
  // positions; with neither it stays 0, and reads answer E_FAIL.
  if (indices) {
    VisRawBuffer* buffer = nullptr;
    if (SUCCEEDED(indices->GetIndices(buffer, _count, _indexType, _offset))) _indexBuffer.reset(buffer);
  } else if (unsigned record;
             vertices && SUCCEEDED(vertices->GetComponentIndex(VisVertexComponent_Position, record))) {
    vertices->GetComponentNbVertices(record, _count);
  }
}

const uint8_t* VisPrimitiveItem::GetIndices() const {
  if (!_indexBuffer || _indexType < VisDataType_UInt8 || _indexType > VisDataType_UInt32) return nullptr;
  // In 64 bits, so that a large count can't wrap round and pass the test below. Six indices of 2
  // bytes at offset 12 end at 24.
  const uint64_t end = _offset + uint64_t{_count} * static_cast<unsigned>(VisDataTypeSizeInBytes(_indexType));
  void* indices = nullptr;
  if (end > _indexBuffer->GetSizeInBytes() || FAILED(_indexBuffer->GetDataPointer(_offset, indices)))
    return nullptr;
  return static_cast<const uint8_t*>(indices);
}

unsigned VisPrimitiveItem::ReadIndex(const uint8_t* indices, unsigned position) const {
  const auto width = static_cast<size_t>(VisDataTypeSizeInBytes(_indexType));
  // Zeroed first, because a narrow index fills only the low bytes, on a little-endian machine. The
  // copy also copes with an offset that isn't aligned.
  uint32_t index = 0;
  std::memcpy(&index, indices + position * width, width);
  return index;
}

const std::vector<unsigned>& VisPrimitiveItem::GetRestarts() {
  if (_restarts) return *_restarts;
  // Stored before the scan, so that finding no marker is remembered too.
  std::vector<unsigned>& restarts = _restarts.emplace();
  const uint8_t* const indices = _drawType >= VisDrawType_LineStripRestart ? GetIndices() : nullptr;
  if (!indices) return restarts;
  // All bits of the index width: 255 for one byte, 65535 for two.
  const uint32_t marker = UINT32_MAX >> (32 - 8 * VisDataTypeSizeInBytes(_indexType));
  for (unsigned position = 0; position < _count; ++position) {
    // The markers already found are taken off: in 0 1 2 M 3 4 M 5 they stand at 3 and 6, which
    // gives 3 and 5.
    if (ReadIndex(indices, position) == marker)
      restarts.push_back(position - static_cast<unsigned>(restarts.size()));
  }
  return restarts;
}

HRESULT VisPrimitiveItem::GetVertexComponent(unsigned vertex, _VisVertexComponent component,
                                             _VisDataType type, void* value) {
  if (!_vertices || _count == 0) return E_FAIL;
  if (vertex >= _count) return E_INVALIDARG;
  unsigned record;
  _VisVerticesDescriptionCardinality cardinality;
  if (const HRESULT result = _vertices->GetComponentIndex(component, record); FAILED(result)) return result;
  if (const HRESULT result = _vertices->GetComponentCardinality(record, cardinality); FAILED(result))
    return result;
  if (!_indexBuffer) return _vertices->GetComponentValue(vertex, record, type, value);

  const uint8_t* const indices = GetIndices();
  if (!indices) return E_FAIL;
  unsigned position = 0;
  // With another cardinality the position stays 0, so each vertex gets the same value.
  if (cardinality == VisVerticesDescriptionCardinality_PerVertex) {
    const std::vector<unsigned>& restarts = GetRestarts();
    if (vertex >= _count - restarts.size()) return E_INVALIDARG;
    // Skips the markers at or before the vertex: with restarts 3 and 5, vertex 3 is at position 4
    // and vertex 5 at position 7.
    position = vertex + static_cast<unsigned>(std::ranges::upper_bound(restarts, vertex) - restarts.begin());
  }
  return _vertices->GetComponentValue(ReadIndex(indices, position), record, type, value);
}

HRESULT VisPrimitiveItem::GetVisDataTypeComponent(_VisVertexComponent component, _VisDataType& type) {
  VisRawBuffer* buffer = nullptr;
  unsigned count, multiplicity, offset;
  _VisDataType stored;
  _VisVerticesDescriptionCardinality cardinality;
  if (!_vertices || _count == 0 ||
      FAILED(
          _vertices->GetComponentByName(component, buffer, count, multiplicity, stored, offset, cardinality)))
    return E_FAIL;
  buffer->Release();
  // One stored component with a multiplicity of 3 is answered as a type of three components.
  type = VisDataTypeFromScalarKind(VisDataTypeScalarKind(stored),
                                   VisDataTypeComponentCount(stored) * static_cast<int32_t>(multiplicity));
  return S_OK;
}
