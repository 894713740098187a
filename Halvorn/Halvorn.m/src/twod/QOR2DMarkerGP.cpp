/*
 * Keeps a set of points with one symbol and passes itself to a render or a visitor, or its data to
 * a stream. The symbol can also be read and set through IVisSG2DPoint: MarkerAdapter forwards such
 * calls to GetSymbol and SetSymbol, so both routes share one field. Stream and UnStream must treat
 * the fields in the same order.
 */
#include "twod/QOR2DMarkerGP.h"

#include "adapters/VisSGAdapter.h"
#include "base/QORVizMetaClass.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DGPTags.h"

QORImplementClass(QOR2DMarkerGP, QORGraphicPrimitive);

namespace {

class MarkerAdapter : public VisSGPrimitiveAdapter<IVisSG2DPoint, QOR2DMarkerGP> {
 public:
  HRESULT SetSymbolType(QORSymbolType symbol) override { return Adapted()->SetSymbol(symbol); }
  HRESULT GetSymbolType(QORSymbolType& symbol) override { return Adapted()->GetSymbol(symbol); }
};

}  // namespace

QOR2DMarkerGP::QOR2DMarkerGP(const float* points, int count, QORSymbolType symbol, int copy)
    : _points(points, count, copy != 0), _symbol(symbol) {}

QOR2DMarkerGP::~QOR2DMarkerGP() = default;

// As this is noexcept, it may return null, and a new expression then yields null without running
// the constructor. The memory has to go back through VisSGFree, as operator delete does.
void* QOR2DMarkerGP::operator new(size_t size) noexcept {
  return VisSGAllocate<MarkerAdapter>(size);
}
void QOR2DMarkerGP::operator delete(void* gp) {
  VisSGFree(gp);
}

HRESULT QOR2DMarkerGP::QueryInterface(const IID& iid, void** out) {
  return iid == IID_IVisSG2DPoint ? AnswerInterface(out) : QORGraphicPrimitive::QueryInterface(iid, out);
}
IVisSG2DPoint* QOR2DMarkerGP::GetIVisSG2DPoint() const {
  return static_cast<IVisSG2DPoint*>(GetInterface());
}
const QORVizMetaClass& QOR2DMarkerGP::MetaClass() const {
  return QORVizMeta2DPoint;
}

void QOR2DMarkerGP::Get(const float** points, int* count, QORSymbolType* symbol) const {
  *points = _points.GetFloats();
  *count = _points.Size();
  *symbol = _symbol;
}

HRESULT QOR2DMarkerGP::GetSymbol(QORSymbolType& symbol) const {
  symbol = _symbol;
  return S_OK;
}

HRESULT QOR2DMarkerGP::SetSymbol(QORSymbolType symbol) {
  _symbol = symbol;
  return S_OK;
}

void QOR2DMarkerGP::Draw(QORRender& render) {
  render.Draw2DMarker(*this);
}

void QOR2DMarkerGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit2DMarkerGP(*this);
}

void QOR2DMarkerGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DMarkerTag);
  // The base class gets 0, so that it adds no tag of its own behind the one above.
  QORGraphicPrimitive::Stream(streamer, 0);
  _points.Stream(streamer);
  streamer.WriteInt(_symbol);
}

void QOR2DMarkerGP::UnStream(QORStreamer& streamer) {
  QORGraphicPrimitive::UnStream(streamer);
  _points.UnStream(streamer);
  // Read as an int, the form in which Stream wrote it, and only then turned into the enumeration.
  int symbol;
  streamer.ReadInt(symbol);
  _symbol = static_cast<QORSymbolType>(symbol);
}
