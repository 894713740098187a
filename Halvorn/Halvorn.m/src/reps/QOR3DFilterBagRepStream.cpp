// Filter bags in streams. After the bag come its filters, each as its record or, where another bag has
// brought it, as its index; then whether the bag is that of a product, and its styles.
#include "filters/QORVisCircularScissorFilter.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisLayerFilter.h"
#include "filters/QORVisPolygonalScissorFilter.h"
#include "reps/QOR3DFilterBagRep.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"

namespace {

// In the place of a filter's code.
constexpr unsigned char NoMoreFilters = 0;
constexpr unsigned char KnownFilter = 154;

// Each one that is added is compared with all others.
constexpr int MaxFilters = 254;

// An empty filter of the class that has this code; no reader could make one of an application's classes.
using Maker = QORVisFilter* (*)();
Maker FindMaker(unsigned char code) {
  switch (code) {
    case QORVisClippingFilter::Kind:
      return []() -> QORVisFilter* {
        return QORVisClippingFilter::Create(0, nullptr, nullptr, nullptr, nullptr, 0);
      };
    case QORVisLayerFilter::Kind:
      return []() -> QORVisFilter* { return QORVisLayerFilter::Create(nullptr, QORVisFilterReplace); };
    case QORVisPolygonalScissorFilter::Kind:
      return
          []() -> QORVisFilter* { return QORVisPolygonalScissorFilter::Create(0, nullptr, {}, {}, {}, {}); };
    default:
      return nullptr;
  }
}

// A round scissor is written as its polygon.
bool HasRecord(const QORVisFilter& filter) {
  return FindMaker(filter.GetType()) || filter.IsATypeOfFilter(QORVisCircularScissorFilter::GetFilterType());
}

bool WriteFilter(QORStreamer& streamer, QORVisFilter& filter) {
  if (const int index = streamer.FindIndex(&filter); index >= 0) {
    streamer.WriteUChar(KnownFilter);
    streamer.WriteInt(index);
    return true;
  }
  if (FAILED(filter.Stream(streamer, 1))) return false;
  streamer.Charge(QmvCharges::Filter);
  streamer.RegisterObject(&filter);
  return true;
}

// It is the streamer's; null when the stream is damaged.
QORVisFilter* ReadFilter(QORStreamer& streamer, unsigned char code) {
  if (code == KnownFilter) {
    int index;
    streamer.ReadInt(index);
    return streamer.GetMultiRefObject<QORVisFilter>(index);
  }
  const Maker make = FindMaker(code);
  if (!make || !streamer.Charge(QmvCharges::Filter)) return nullptr;
  const QORHolder<QORVisFilter> filter(make());
  if (!filter) throw std::bad_alloc();
  filter->UnStream(streamer);
  return streamer.GetMultiRefObject<QORVisFilter>(streamer.RegisterObject(filter.get()));
}

}  // namespace

void QOR3DFilterBagRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DBagRep::Stream(streamer, writeTag);
  int count = 0;
  for (const QORHolder<QORVisFilter>& filter : _filters) {
    if (!filter->IsStreamingActive()) continue;
    if (count < MaxFilters && HasRecord(*filter) && WriteFilter(streamer, *filter))
      ++count;
    else
      streamer.ReportLoss("The file can't hold all filters: bags are saved without them", IsA());
  }
  streamer.WriteUChar(NoMoreFilters);
  streamer.WriteBoolean(!GetStyles().empty());
  for (const unsigned style : GetStyles()) streamer.WriteUInt(style);
}

void QOR3DFilterBagRep::UnStream(QORStreamer& streamer) {
  QOR3DBagRep::UnStream(streamer);
  EmptyFilters();
  for (unsigned char code; streamer.ReadUChar(code), code != NoMoreFilters && !streamer.IsCorrupted();) {
    if (_filters.size() == MaxFilters || FAILED(AddFilter(ReadFilter(streamer, code))))
      streamer.SetCorrupted();
  }
  const bool isProduct = streamer.ReadBoolean();
  if (isProduct == GetStyles().empty()) streamer.SetCorrupted();
  for (unsigned& style : GetStyles()) streamer.ReadUInt(style);
}
