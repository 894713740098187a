/*
 * Declares a primitive that refers to its place by vertex number, so it can be located only
 * together with a vertex buffer. The number is kept to 24 bits wherever it is set, and the life of
 * a marker is ruled by its reference count.
 */
#pragma once

#include "mesh/QORVizPrimitive.h"
#include "primitives/QORGPTypes.h"

class IVisSG3DPoint;
class IVisSGObject;

// A symbol on one vertex of the current vertex buffer.
class QOR_EXPORT QORVizIndexed3DMarker : public QORVizPrimitive {
 public:
  QORVizIndexed3DMarker();
  QORVizIndexed3DMarker(unsigned index, QORSymbolType symbol);
  QORVizIndexed3DMarker(const QORVizIndexed3DMarker& source);
  QORVizIndexed3DMarker& operator=(const QORVizIndexed3DMarker& source);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* marker);

  const QORVizMetaClass& MetaClass() const override;
  const char* VizIsA() const override;
  QORVizPrimitive* Duplicate() override;
  using QORVizPrimitive::Draw;
  void Draw(QORRender& render) override;
  // Stream writes this value ahead of the data, so a change makes older streams unreadable.
  static constexpr unsigned char StreamId = 32;
  void Stream(QORStreamer& streamer, int withId) override;
  void UnStream(QORStreamer& streamer) override;
  unsigned char GetStreamId() const override { return StreamId; }
  unsigned AddRef() override;
  unsigned Release() override;
  unsigned GetRefCount() override;
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  virtual IVisSGObject* GetInterface() const;
  IVisSG3DPoint* GetIVisSG3DPoint() const;

  int DetailCulling(QORRender* render) override;

  void Get(unsigned& index, QORSymbolType* symbol) const;
  // Below 2^24.
  void SetIndex(unsigned index) { _index = index & 0xFFFFFF; }
  void SetSymbolType(QORSymbolType symbol) { _symbol = symbol; }
  QORSymbolType GetSymbolType() const { return _symbol; }

 protected:
  // Protected, so that outside code cannot delete a marker directly and has to call Release.
  ~QORVizIndexed3DMarker() override;

 private:
  // The first reference belongs to whoever creates the marker.
  uint8_t _refCount = 1;
  uint32_t _index : 24 = 0;
  QORSymbolType _symbol = CROSS;
};
