#include "format/SceneGraphReader.h"

#include <algorithm>
#include <numeric>

#include "base/QORRunOnThreads.h"
#include "format/QORDescribeQmv.h"
#include "format/QORProtocolDmuStream.h"
#include "geometry/QORBoundingElement.h"
#include "rep/QORRep.h"
#include "serialization/QORSGSerializationScope.h"

using namespace SceneGraphRecords;

SceneGraphReader::SceneGraphReader(QORQMVContainer& container, QORStreamer& streamer, Composites composites,
                                   int maxThreads)
    : _container(container),
      _composites(std::move(composites)),
      _streams{&streamer},
      _maxThreads(maxThreads) {}

SceneGraphReader::~SceneGraphReader() {
  for (const QORProtocolDmuStream* const form : _forms) {
    if (form) const_cast<QORProtocolDmuStream*>(form)->Release();
  }
}

QORRep* SceneGraphReader::Read() {
  try {
    if (FindRecords()) {
      ReadRecords();
      if (!_isDamaged && Link()) return _records[0].rep;
    }
  } catch (...) {
    Discard();
    throw;
  }
  Discard();
  return nullptr;
}

// Finding.

const QORProtocolDmuStream* SceneGraphReader::GetForm(unsigned char code) {
  const char* const name = _forms[code] ? nullptr : QORStreamerClassNames::GetClassName(code);
  if (name) {
    _forms[code] = static_cast<QORProtocolDmuStream*>(
        QORVizBaseCodeExtension::GetExt(QORProtocolDmuStream::GetProtocolID(), name));
  }
  return _forms[code];
}

bool SceneGraphReader::FindRecord(QORStreamer& streamer, Place& place) {
  unsigned char code;
  streamer.ReadUChar(code);
  if (code == KnownRep) {
    streamer.ReadULong(place.record);
    place.childCount = 0;
    return place.record < _records.size() && _records[place.record].extent;
  }
  Record record{};
  record.form = GetForm(code);
  record.stream = static_cast<int>(_streams.size()) - 1;
  streamer.ReadUInt(place.childCount);
  streamer.FindPart(record.part);
  if (!record.form || streamer.IsCorrupted()) return false;
  place.record = static_cast<uint32_t>(_records.size());
  if (place.childCount == 0) record.extent.emplace();
  _records.push_back(record);
  return true;
}

bool SceneGraphReader::FindRecords() {
  struct OpenBag {
    uint32_t record, missingChildren;
    Extent extent;
  };
  std::vector<OpenBag> open;
  do {
    if (_streams.back()->GetRemaining() == 0) {
      const std::string name = GetStreamName(static_cast<int>(_streams.size()));
      const QORStreamer* const next = _container.GetStreamer(name.c_str());
      if (!next) return false;
      _streams.push_back(&_further.emplace_back(next->GetBuffer(), next->GetLength(), *_streams[0]));
    }
    Place place;
    if (!FindRecord(*_streams.back(), place)) return false;
    _places.push_back(place);
    if (place.childCount != 0) {
      if (open.size() == MaxDepth) return false;
      open.push_back({place.record, place.childCount, {}});
      continue;
    }
    Extent extent = *_records[place.record].extent;
    while (!open.empty()) {
      OpenBag& bag = open.back();
      if (!bag.extent.AddChild(extent)) return false;
      if (--bag.missingChildren != 0) break;
      _records[bag.record].extent = extent = bag.extent;
      open.pop_back();
    }
  } while (!open.empty());
  return _streams.back()->GetRemaining() == 0;
}

// Reading.

void SceneGraphReader::ReadRecords() {
  std::vector<uint32_t> order(_records.size());
  std::iota(order.begin(), order.end(), 0);
  const auto stage = [this](uint32_t record) { return _records[record].part.stage; };
  if (!std::ranges::is_sorted(order, {}, stage)) std::ranges::stable_sort(order, {}, stage);
  for (auto begin = order.begin(); begin != order.end() && !_isDamaged;) {
    const auto end = std::ranges::upper_bound(begin, order.end(), stage(*begin), {}, stage);
    ReadStage({begin, end});
    begin = end;
  }
  if (_error) std::rethrow_exception(_error);
}

void SceneGraphReader::ReadStage(std::span<const uint32_t> records) {
  constexpr size_t BytesPerThread = 1 << 17, TurnsPerThread = 16, MostAtOnce = 256;
  size_t size = 0;
  for (const uint32_t record : records) size += _records[record].part.end - _records[record].part.begin;
  const size_t threadCount =
      std::min({static_cast<size_t>(_maxThreads), 1 + size / BytesPerThread, records.size()});
  const size_t atOnce = std::min(1 + records.size() / (threadCount * TurnsPerThread), MostAtOnce);
  std::atomic<size_t> next{0};
  QORRunOnThreads(threadCount, [&] { ReadSome(records, next, atOnce); });
}

void SceneGraphReader::ReadSome(std::span<const uint32_t> records, std::atomic<size_t>& next, size_t atOnce) {
  try {
    QORDescribeQmv::SetUnMarshalCurrentVersion(_container.GetQMVVersion());
    const QORSGSerializationScope scope(_composites);
    std::optional<QORStreamer> streamer;
    int stream = -1;
    for (size_t begin = 0; !_isDamaged && (begin = next.fetch_add(atOnce)) < records.size();) {
      for (size_t i = begin; i < std::min(begin + atOnce, records.size()) && !_isDamaged; ++i) {
        Record& record = _records[records[i]];
        if (record.stream != stream) {
          stream = record.stream;
          streamer.emplace(_streams[stream]->GetBuffer(), _streams[stream]->GetLength(), *_streams[stream]);
        }
        ReadRecord(*streamer, record);
      }
    }
  } catch (...) {
    _isDamaged = true;
    if (!_hasError.exchange(true)) _error = std::current_exception();
  }
}

void SceneGraphReader::ReadRecord(QORStreamer& streamer, Record& record) {
  struct Keeper {
    ~Keeper() { rep = static_cast<QORRep*>(object); }
    QORRep*& rep;
    void* object;
  } keeper{record.rep, nullptr};
  streamer.EnterPart(record.part);
  record.form->UnStream(streamer, &keeper.object);
  if (!keeper.object || streamer.IsCorrupted() || streamer.GetRemaining() != 0) _isDamaged = true;
}

// Putting together.

bool SceneGraphReader::Link() {
  struct Bag {
    QORRep* rep;
    uint32_t missingChildren;
    QORGraphicAttributeSet attributes;
    bool isValid;
  };
  std::vector<Bag> open;
  for (const Place& place : _places) {
    QORRep* rep = _records[place.record].rep;
    if (place.childCount != 0) {
      open.push_back({rep, place.childCount, rep->GetRepGAS(), !rep->IsInvalid()});
      continue;
    }
    // A bag gets its children before it becomes one: nobody looks for cycles above it then.
    while (!open.empty()) {
      Bag& bag = open.back();
      if (FAILED(bag.rep->AddChildren(*rep))) return false;
      if (--bag.missingChildren != 0) break;
      // Children change what the bag brought along.
      bag.rep->SetGraphicAttributeSet(bag.attributes);
      if (bag.isValid) bag.rep->GetBoundingCube()->SetValid();
      rep = bag.rep;
      open.pop_back();
    }
  }
  return true;
}

void SceneGraphReader::Discard() {
  std::vector<QORRep*> roots;
  for (const Record& record : _records) {
    if (record.rep && record.rep->GetNbParents() == 0) roots.push_back(record.rep);
  }
  for (QORRep* const root : roots) root->Destroy();
}
