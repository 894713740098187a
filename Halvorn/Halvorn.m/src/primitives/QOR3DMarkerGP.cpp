/*
 * Keeps a symbol with either one point inside the object or a list of points on the heap, and
 * draws, culls and streams it. The two share a union, and _several tells which one is valid.
 * SetPoints is where the form changes, and GetReadOnly hides it from drawing, culling and
 * streaming by giving a pointer and a count for both. An outside caller can change the symbol
 * through the adapter, which goes through the edit helper.
 */
#include "primitives/QOR3DMarkerGP.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "adapters/VisSGAdapter.h"
#include "base/QORSizeInBytes.h"
#include "base/QORVizMetaClass.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizArrays.h"
#include "primitives/QOR3DMarkerGPEditHelper.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRepRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DMarkerGP, QORGraphicPrimitive);

namespace {

constexpr unsigned char MarkerTag = 84;
// From here on the geometry is written only in streams with light data.
constexpr int LightDataVersion = 1101410;

class MarkerAdapter : public VisSGPrimitiveAdapter<IVisSG3DPoint, QOR3DMarkerGP> {
 public:
  // The change is made as an edit without a rep; if the helper refuses the marker, the symbol
  // stays and the failure is returned.
  HRESULT SetSymbolType(QORSymbolType symbol) override {
    QOR3DMarkerGPEditHelper helper;
    const HRESULT result = helper.Reset(Adapted(), nullptr);
    if (SUCCEEDED(result)) helper.SetSymbolType(symbol);
    return result;
  }
  HRESULT GetSymbolType(QORSymbolType& symbol) override {
    symbol = Adapted()->GetSymbolType();
    return S_OK;
  }
};

}  // namespace

QOR3DMarkerGP::QOR3DMarkerGP(const QOR3DMarkerGP& source)
    : QORGraphicPrimitive(source), _symbol(source._symbol) {
  const float* points;
  int count;
  QORSymbolType symbol;
  source.GetReadOnly(&points, &count, &symbol);
  // The new marker has its default form here, one point in place, so there is no list to free. It
  // owns its list even if the source borrows one.
  SetPoints(points, count, true);
}

QOR3DMarkerGP::QOR3DMarkerGP(const float* points, int count, unsigned short symbol, int allocMode)
    : _symbol(static_cast<QORSymbolType>(symbol)) {
  SetPoints(points, count, allocMode != 0);
}

QOR3DMarkerGP::~QOR3DMarkerGP() {
  FreePoints();
}

void* QOR3DMarkerGP::operator new(size_t size) noexcept {
  return VisSGAllocate<MarkerAdapter>(size);
}
void QOR3DMarkerGP::operator delete(void* gp) {
  VisSGFree(gp);
}

HRESULT QOR3DMarkerGP::QueryInterface(const IID& iid, void** out) {
  return iid == IID_IVisSG3DPoint ? AnswerInterface(out) : QORGraphicPrimitive::QueryInterface(iid, out);
}

const QORVizMetaClass& QOR3DMarkerGP::MetaClass() const {
  return QORVizMetaPoint;
}
const char* QOR3DMarkerGP::VizIsA() const {
  return "QOR3DMarkerGP";
}
IVisSG3DPoint* QOR3DMarkerGP::GetIVisSG3DPoint() const {
  return static_cast<IVisSG3DPoint*>(GetInterface());
}

// Leaves the list pointer behind, so the caller must overwrite the union or end the marker.
void QOR3DMarkerGP::FreePoints() {
  if (_several && _list.owned) std::free(const_cast<float*>(_list.points));
}

// The points may be the marker's own.
void QOR3DMarkerGP::SetPoints(const float* points, int count, bool copy) {
  if (count == 1 && points) {
    // The point goes through a local copy because it may lie in the list that is freed next, or in
    // the union that is overwritten.
    float point[3];
    std::memcpy(point, points, sizeof point);
    FreePoints();
    _several = false;
    std::memcpy(_point, point, sizeof point);
    return;
  }
  // A null array or a negative count becomes an empty list. No points at all need this form too,
  // since the form in place counts as 1.
  PointList list{points, points && count > 0 ? count : 0, copy};
  if (copy) {
    list.points = QORVizCopyFloats(points, 3 * size_t(list.count));
    if (!list.points) list.count = 0;
  }
  FreePoints();
  _several = true;
  _list = list;
}

// For one point the pointer leads into the marker itself, so it must not outlive the marker or the
// next change of points.
void QOR3DMarkerGP::GetReadOnly(const float** points, int* count, QORSymbolType* symbol) const {
  *points = _several ? _list.points : _point;
  *count = _several ? _list.count : 1;
  *symbol = _symbol;
}

void QOR3DMarkerGP::Draw(QORRender& render) {
  render.Draw3DMarker(*this);
}

int QOR3DMarkerGP::DetailCulling(QORRender* render) {
  const float* points;
  int count;
  QORSymbolType symbol;
  GetReadOnly(&points, &count, &symbol);
  return QORViz3DMarker::IsInReach(render, points, static_cast<unsigned>(std::max(count, 0)));
}

void QOR3DMarkerGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DMarkerGP(*this);
}

unsigned QOR3DMarkerGP::GetSizeInBytes(int mode) const {
  // One point is already part of the object size; a list of 4 adds 48 bytes.
  const size_t points = _several ? 3 * sizeof(float) * size_t(_list.count) : 0;
  return QORSizeInBytes(mode, sizeof(QOR3DMarkerGP), points, 0,
                        [this](int m) { return QORGraphicPrimitive::GetSizeInBytes(m); });
}

QORVizPrimitive* QOR3DMarkerGP::GetVizPrimitive(int& owned) const {
  owned = 1;
  const float* points;
  int count;
  QORSymbolType symbol;
  GetReadOnly(&points, &count, &symbol);
  return new QORViz3DMarker(points, count, symbol, 1);
}

// The symbol is written straight into the marker, and the points are copied before the primitive
// that holds them is released.
void QOR3DMarkerGP::SetVizPrimitive(QORVizPrimitive* primitive, int keep) {
  if (!primitive) return;
  const float* points;
  int count;
  static_cast<QORViz3DMarker*>(primitive)->GetReadOnly(&points, &count, &_symbol);
  SetPoints(points, count, true);
  if (!keep) primitive->Release();
}

// The symbol comes before the count, whereas a line writes its count first; UnStream reads in the
// same order.
void QOR3DMarkerGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(MarkerTag);
  QORGraphicPrimitive::Stream(streamer, 0);
  if (streamer.GetCurrentVersion() >= LightDataVersion && !streamer.LightDataStreaming()) return;
  const float* points;
  int count;
  QORSymbolType symbol;
  GetReadOnly(&points, &count, &symbol);
  streamer.WriteInt(symbol);
  streamer.WriteInt(count);
  streamer.WriteFloat(points, 3 * count);
}

void QOR3DMarkerGP::UnStream(QORStreamer& streamer) {
  QORGraphicPrimitive::UnStream(streamer);
  if (!streamer.LightDataStreaming()) return;
  int symbol, count;
  streamer.ReadInt(symbol);
  streamer.ReadInt(count);
  _symbol = static_cast<QORSymbolType>(symbol);
  // The count is tested before it sizes the allocation, and a bad one leaves an empty list.
  if (count <= 0 || !streamer.CheckCount(count, 3 * sizeof(float))) return SetPoints(nullptr, 0, false);
  float* const points = static_cast<float*>(std::malloc(3 * sizeof(float) * size_t(count)));
  if (!points) return streamer.SetCorrupted();
  streamer.ReadFloat(points, 3 * count);
  SetPoints(points, count, false);
  // With several points the list now uses the array and must own it. With a count of 1 SetPoints
  // has copied the point into the marker, so the array is freed here.
  if (_several) {
    _list.owned = 1;
  } else {
    std::free(points);
  }
}
