/*
 * Declares a marker that stores one point without a separate allocation and more points as a list.
 * Readers should use GetReadOnly, which works for both forms. Changes to the points are private
 * and reach the marker through its constructors, its streaming or a viz primitive.
 */
#pragma once

#include "primitives/QORGPTypes.h"
#include "primitives/QORGraphicPrimitive.h"

class IVisSG3DPoint;

// A symbol at one point or at each point of a list.
class QOR_EXPORT QOR3DMarkerGP : public QORGraphicPrimitive {
  QORDeclareClass;

  // Such a marker is not empty: it has one point at the origin and the symbol CROSS.
  QOR3DMarkerGP() = default;
  QOR3DMarkerGP(const QOR3DMarkerGP& source);
  // One point is always copied; more stay the caller's with QORBorrowPoints.
  QOR3DMarkerGP(const float* points, int count, unsigned short symbol, int allocMode);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* gp);

  using QORGraphicPrimitive::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  const QORVizMetaClass& MetaClass() const override;
  const char* VizIsA() const override;
  IVisSG3DPoint* GetIVisSG3DPoint() const;
  void Draw(QORRender& render) override;
  int DetailCulling(QORRender* render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  unsigned GetSizeInBytes(int mode) const override;
  QORVizPrimitive* GetVizPrimitive(int& owned) const override;
  void SetVizPrimitive(QORVizPrimitive* marker, int keep) override;

  void GetReadOnly(const float** points, int* count, QORSymbolType* symbol) const;
  QORSymbolType GetSymbolType() const { return _symbol; }
  void SetSymbolType(unsigned short symbol) { _symbol = static_cast<QORSymbolType>(symbol); }

 protected:
  ~QOR3DMarkerGP() override;

 private:
  friend class QOR3DMarkerGPEditHelper;
  struct PointList {
    const float* points;
    int32_t count;
    // Not 0 when the marker must free the points, which then have to come from malloc.
    int32_t owned;
  };

  void SetPoints(const float* points, int count, bool copy);
  void FreePoints();

  QORSymbolType _symbol = CROSS;
  // Must change together with the union, as it alone tells which member may be read.
  bool _several = false;
  union {
    float _point[3] = {};
    PointList _list;
  };
};
