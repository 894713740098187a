#include "format/SceneGraphReader.h"

#include <algorithm>
#include <numeric>
#include <optional>

#include "base/QORRunOnThreads.h"
#include "format/QORDescribeQmv.h"
#include "format/QORProtocolDmuStream.h"
#include "format/SceneGraphRecords.h"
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
    return place.record < _records.size() && _records[place.record].occurrences != 0;
  }
  Record record{};
  record.form = GetForm(code);
  record.stream = static_cast<int>(_streams.size()) - 1;
  streamer.ReadUInt(place.childCount);
  streamer.FindPart(record.part);
  if (!record.form || streamer.IsCorrupted()) return false;
  place.record = static_cast<uint32_t>(_records.size());
  record.occurrences = place.childCount == 0;
  _records.push_back(record);
  return true;
}

bool SceneGraphReader::FindRecords() {
  struct OpenBag {
    uint32_t record, missingChildren;
    uint64_t occurrences;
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
      open.push_back({place.record, place.childCount, 1});
      continue;
    }
    uint64_t occurrences = _records[place.record].occurrences;
    while (!open.empty()) {
      OpenBag& bag = open.back();
      bag.occurrences += occurrences;
      if (bag.occurrences > MaxOccurrences) return false;
      if (--bag.missingChildren != 0) break;
      occurrences = bag.occurrences;
      _records[bag.record].occurrences = static_cast<uint32_t>(occurrences);
      open.pop_back();
    }
  } while (!open.empty());
  return _streams.back()->GetRemaining() == 0;
}

// Reading.

void SceneGraphReader::ReadRecords() {
  _order.resize(_records.size());
  std::iota(_order.begin(), _order.end(), 0);
  const auto stage = [this](uint32_t record) { return _records[record].part.stage; };
  std::ranges::stable_sort(_order, {}, stage);

  constexpr size_t BytesPerThread = 1 << 18;
  size_t size = 0;
  for (const QORStreamer* const stream : _streams) size += stream->GetLength();
  const size_t threadCount = std::min(static_cast<size_t>(_maxThreads), 1 + size / BytesPerThread);

  for (size_t begin = 0; begin < _order.size() && !_isDamaged;) {
    const auto last = std::ranges::upper_bound(_order.begin() + static_cast<ptrdiff_t>(begin), _order.end(),
                                               stage(_order[begin]), {}, stage);
    const size_t end = static_cast<size_t>(last - _order.begin());
    std::atomic<size_t> next{begin};
    QORRunOnThreads(std::min(threadCount, end - begin), [&] { ReadRange(next, end); });
    begin = end;
  }
  if (_error) std::rethrow_exception(_error);
}

void SceneGraphReader::ReadRange(std::atomic<size_t>& next, size_t end) {
  constexpr size_t AtOnce = 16;
  QORDescribeQmv::SetUnMarshalCurrentVersion(_container.GetQMVVersion());
  const QORSGSerializationScope scope(_composites);
  std::optional<QORStreamer> streamer;
  int stream = -1;
  try {
    for (size_t begin = 0; !_isDamaged && (begin = next.fetch_add(AtOnce)) < end;) {
      for (size_t i = begin; i < std::min(begin + AtOnce, end); ++i) {
        Record& record = _records[_order[i]];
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
