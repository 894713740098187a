#pragma once

#include "mesh/QORVizPrimitive.h"
#include "primitives/QORGPTypes.h"

class IVisSG3DPoint;
class IVisSGObject;
class QOR3DMarkerGP;

// Packed marker: a symbol at one point, which lies in the object, or at each point of a list.
class QOR_EXPORT QORViz3DMarker : public QORVizPrimitive {
 public:
  QORViz3DMarker();
  QORViz3DMarker(const QORViz3DMarker& source);
  QORViz3DMarker& operator=(const QORViz3DMarker&) = delete;
  // Without a copy several points stay the caller's.
  QORViz3DMarker(const float* points, int count, QORSymbolType symbol, unsigned copy);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* marker);

  const QORVizMetaClass& MetaClass() const override;
  const char* VizIsA() const override;
  QORVizPrimitive* Duplicate() override;
  using QORVizPrimitive::Draw;
  void Draw(QORRender& render) override;
  void Stream(QORStreamer& streamer, int withId) override;
  static void Stream(QORStreamer& streamer, QOR3DMarkerGP* gp);
  void UnStream(QORStreamer& streamer) override;
  void Empty() override;
  unsigned char GetStreamId() const override;
  unsigned AddRef() override;
  unsigned Release() override;
  unsigned GetRefCount() override;
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  virtual IVisSGObject* GetInterface() const;
  IVisSG3DPoint* GetIVisSG3DPoint() const;

  int DetailCulling(QORRender* render) override;
  // The same for any points.
  static int IsInReach(QORRender* render, const float* points, unsigned count);

  void GetReadOnly(const float** points, int* count, QORSymbolType* symbol) const;
  void SetSymbolType(QORSymbolType symbol) { _symbol = symbol; }
  QORSymbolType GetSymbolType() const { return _symbol; }

 protected:
  ~QORViz3DMarker() override;
  // In place of all that it had.
  void SetPoint(float x, float y, float z);

 private:
  struct PointList {
    const float* points;
    int32_t count;
    int32_t owned;
  };

  uint8_t _refCount = 1;
  bool _several = false;
  QORSymbolType _symbol = CROSS;
  union {
    float _point[3] = {};
    PointList _list;
  };
};
