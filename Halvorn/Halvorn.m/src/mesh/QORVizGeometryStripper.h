#pragma once

#include <unordered_set>
#include <vector>

#include "System/QORExport.h"

class QORGraphicPrimitive;
class QORVizVertexBuffer;

// A list of values that counts from 1.
template <class T>
class QORVizStripperList {
 public:
  QORVizStripperList() = default;
  explicit QORVizStripperList(int capacity) { _items.reserve(capacity > 0 ? capacity : 0); }
  bool operator==(const QORVizStripperList&) const = default;

  int Size() const { return static_cast<int>(_items.size()); }
  T& operator[](int position) { return _items[position - 1]; }
  const T& operator[](int position) const { return _items[position - 1]; }
  auto begin() const { return _items.begin(); }
  auto end() const { return _items.end(); }
  void Append(const T& item) { _items.push_back(item); }
  void RemoveAll() { _items.clear(); }

 private:
  std::vector<T> _items;
};

// A face or an edge. The vertices of faces with a higher priority come first.
struct QORVizGeometryStripperPrimitive {
  bool operator==(const QORVizGeometryStripperPrimitive&) const = default;

  QORGraphicPrimitive* gp = nullptr;
  unsigned priority = 0;
};
using QORListValQORVizGeometryStripperPrimitive = QORVizStripperList<QORVizGeometryStripperPrimitive>;

// A vertex buffer and the primitives that lie on it.
struct QORVizGeometryStripperPrimitiveGroup {
  bool operator==(const QORVizGeometryStripperPrimitiveGroup& other) const {
    return primitives == other.primitives && vertexBuffer && other.vertexBuffer &&
           firstVertex == other.firstVertex;
  }

  QORListValQORVizGeometryStripperPrimitive primitives;
  QORVizVertexBuffer* vertexBuffer = nullptr;
  unsigned firstVertex = 0;  // among those of all queued groups
};
using QORListValQORVizGeometryStripperPrimitiveGroup =
    QORVizStripperList<QORVizGeometryStripperPrimitiveGroup>;

// Moves many faces and edges to one vertex buffer, in which equal vertices stand once: queue the groups, then
// process them, once. The caller keeps primitives and buffers alive until then.
class QOR_EXPORT QORVizGeometryStripper : public QORListValQORVizGeometryStripperPrimitiveGroup {
 public:
  QORVizGeometryStripper() = default;
  QORVizGeometryStripper(const QORVizGeometryStripper&) = delete;
  QORVizGeometryStripper& operator=(const QORVizGeometryStripper&) = delete;
  ~QORVizGeometryStripper();

  // A group is left out when it is empty, has other attributes than the first one, or has a primitive that
  // can't be changed: one in edition, in several reps or in another group, or with indices beyond the buffer.
  void Queue(QORVizGeometryStripperPrimitiveGroup& group);
  // The new buffer, with a reference for the caller; null without groups.
  QORVizVertexBuffer* Process();

 private:
  QORVizVertexBuffer* _merged = nullptr;
  unsigned _vertexTotal = 0;
  std::unordered_set<const void*> _queuedIndices;
};
