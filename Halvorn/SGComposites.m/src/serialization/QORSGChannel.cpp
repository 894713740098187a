/*
 * Numbers the composites of one kind, writes them as records into a buffer, at most once in a
 * pass, and reads such records back. PushBack hands out a reference and has the record written at
 * once, or later if another record is under way; FlushForStream then copies the buffer into the
 * stream as one block. When reading, a reference makes an empty composite, which its record fills,
 * perhaps much later. Both directions share _known, so a composite that was read keeps its
 * reference when it is written.
 */
#include "serialization/QORSGChannel.h"

#include <limits>

#include "composites/QORSGCompositesFactory.h"
#include "serialization/QORSGStreamBuffer.h"
#include "serialization/QORSGStreamDefaultImpl.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"

namespace {

constexpr uint32_t MaxIndex = std::numeric_limits<uint32_t>::max();
constexpr uint32_t ChecksumSize = sizeof(uint32_t);

// In the file of a scene, composites count towards its budget of memory.
bool ChargeComposite(const QORCompStream* stream) {
  QORStreamer* const file = QORSGStreamDefaultImpl::FindStreamer(stream);
  return !file || file->Charge(QmvCharges::Composite);
}

}  // namespace

QORSGChannel::QORSGChannel(const QORCompSerializationContext::Ptr& context, StreamPtr stream,
                           SurrogatePtr surrogate)
    : _context(context.Get()), _stream(std::move(stream)), _surrogate(std::move(surrogate)) {
  BeginPass();
}

HRESULT QORSGChannel::GetChannelIds(std::vector<uint16_t>& ids) const {
  ids = _ids;
  return S_OK;
}

HRESULT QORSGChannel::SetSurrogate(SurrogatePtr surrogate) {
  _surrogate = std::move(surrogate);
  return S_OK;
}

uint16_t QORSGChannel::GetSurrogateVersion() const {
  return _surrogate ? _surrogate->GetVersion() : 0;
}

HRESULT QORSGChannel::SetSurrogateVersion(uint16_t version) {
  return _surrogate ? _surrogate->SetVersion(version) : E_FAIL;
}

QORTraitRawInfo QORSGChannel::GetSupportedTrait() const {
  return _surrogate ? _surrogate->GetSupportedTrait() : QORTraitRawInfo();
}

HRESULT QORSGChannel::SetChannelId(uint16_t id) {
  _ids.clear();
  // The counters outlive the ownership: should a number come back, its indices go on after the
  // last one instead of naming a second composite alike.
  for (auto& [former, counter] : _counters) counter.isOwn = false;
  _ownId = _currentId = id;
  return AddChannelId(id);
}

HRESULT QORSGChannel::AddChannelId(uint16_t id) {
  if (!std::exchange(_counters[id].isOwn, true)) _ids.push_back(id);
  return S_OK;
}

void QORSGChannel::BeginPass() {
  // A higher pass makes all known composites count as unwritten without a walk through _known: one
  // from pass 1 is written again in pass 2, under its old reference.
  ++_pass;
  _records = new QORSGStreamBuffer;
  _waiting.clear();
}

HRESULT QORSGChannel::SetStream(const StreamPtr& stream) {
  _stream = stream;
  // What the former stream still owed is no longer waited for. The composites stay known, so their
  // references hold for the next stream.
  for (Known& known : _known) known.isAwaited = false;
  _awaitedCount = 0;
  BeginPass();
  return S_OK;
}

QORSGChannel::Known* QORSGChannel::Find(const QORSGComposite* composite) {
  // The size of the map tells how many entries of _known it covers, so just the newer ones are
  // added. This needs _known to grow only at its end and to hold no composite and no reference
  // twice. The pointer returned is good until _known grows.
  for (size_t i = _byComposite.size(); i < _known.size(); ++i)
    _byComposite.emplace(_known[i].composite.Get(), i);
  const auto found = _byComposite.find(composite);
  return found != _byComposite.end() ? &_known[found->second] : nullptr;
}

QORSGChannel::Known* QORSGChannel::FindRef(const QORSGRef& ref) {
  for (size_t i = _byRef.size(); i < _known.size(); ++i) _byRef.emplace(_known[i].ref, i);
  const auto found = _byRef.find(ref);
  return found != _byRef.end() ? &_known[found->second] : nullptr;
}

// Writing.

HRESULT QORSGChannel::MakeRef(QORSGRef& ref) {
  // Once the indices under a number are used up, the channel goes on under a further number, whose
  // first index is 1 if it is fresh.
  if (_counters[_currentId].lastIndex == MaxIndex) {
    uint16_t id;
    const HRESULT result = _context->RequestChannelId(GetSupportedTrait(), id);
    if (FAILED(result)) return result;
    AddChannelId(id);
    _currentId = id;
  }
  ref = {_currentId, ++_counters[_currentId].lastIndex};
  return S_OK;
}

HRESULT QORSGChannel::PushBack(const CompositePtr& composite, QORSGRef& ref) {
  CompositePtr written;
  if (!_surrogate || FAILED(_surrogate->PreStream(_context, composite, written))) return E_FAIL;
  // PreStream can succeed without a result, as for a ring that has no counterpart in the wanted
  // context.
  if (!written) return _context->GetNullRef(ref);

  Known* known = Find(written.Get());
  if (!known) {
    QORSGRef next;
    const HRESULT result = MakeRef(next);
    if (FAILED(result)) return result;
    known = &_known.emplace_back(written, next);
  }
  ref = known->ref;
  // The mark is set before the record is written. If A refers to B and B to A, the second call for
  // A ends here with S_FALSE and the reference.
  if (std::exchange(known->pass, _pass) == _pass) return S_FALSE;
  _waiting.emplace_back(std::move(written), ref);
  // The lock tells that a record is under way. Composites it refers to wait for its end, so
  // records don't nest and long chains of references don't deepen the call stack.
  return _records->IsLockedOnWrite() ? S_OK : WriteWaiting();
}

// What can't be written goes on waiting, so that the flush fails: others may refer to it already.
HRESULT QORSGChannel::WriteWaiting() {
  while (!_waiting.empty()) {
    // Taken out before the writing, which may add to _waiting.
    const auto [composite, ref] = std::move(_waiting.back());
    _waiting.pop_back();
    const HRESULT result = WriteRecord(composite, ref);
    if (FAILED(result)) {
      _waiting.emplace_back(composite, ref);
      return result;
    }
  }
  return S_OK;
}

HRESULT QORSGChannel::WriteRecord(const CompositePtr& composite, const QORSGRef& ref) {
  const uint32_t begin = _records->GetCurrentPosition();
  ChargeComposite(_stream.Get());
  _records->SetWriteLock(true);
  HRESULT result = _records->WriteRef(ref);
  if (SUCCEEDED(result)) result = Stream(composite, _records);
  _records->SetWriteLock(false);
  // Half a record would make all behind it unreadable.
  if (FAILED(result)) _records->SetLength(begin);
  return result;
}

HRESULT QORSGChannel::Stream(const CompositePtr& composite, const StreamPtr& target) {
  return target && _surrogate ? _surrogate->Stream(_context, target, composite) : E_FAIL;
}

HRESULT QORSGChannel::FlushForStream() {
  if (!_stream || _stream->IsLockedOnWrite()) return E_FAIL;
  HRESULT result = _waiting.empty() ? S_OK : E_FAIL;
  const uint32_t length = _records->GetLength();
  if (length == 0 && SUCCEEDED(result)) return _stream->WriteUInt32(0);
  // The length that is written counts the checksum, too: 20 bytes of records give 24. The sum must
  // fit into 32 bits.
  if (length > MaxIndex - ChecksumSize) result = E_FAIL;
  std::vector<CompositePtr> written;
  for (const Known& known : _known) {
    if (known.pass == _pass) written.push_back(known.composite);
  }
  if (SUCCEEDED(result) && !_surrogate->AreLinksReadable(_context, written)) result = E_FAIL;

  if (SUCCEEDED(result)) result = _stream->WriteUInt32(length + ChecksumSize);
  uint32_t copied;
  if (SUCCEEDED(result)) result = _records->DumpIntoStream(_stream, copied);
  _records->SetCurrentPosition(0);
  if (SUCCEEDED(result)) result = _stream->WriteUInt32(_records->ComputeChecksum(0));
  // After a failure as well, so that the next flush doesn't start with old records.
  BeginPass();
  return result;
}

// Reading.

QORSGChannel::CompositePtr QORSGChannel::Find(const QORSGRef& ref) {
  const Known* const known = FindRef(ref);
  return known ? known->composite : nullptr;
}

HRESULT QORSGChannel::PushBack(const QORSGRef& ref, CompositePtr& composite) {
  CompositePtr known = Find(ref);
  const HRESULT result = known ? S_FALSE : S_OK;
  if (!known) {
    QORCompositeTPtr<QORSGCompositesFactory> factory;
    _context->GetFactory(factory);
    if (factory && ChargeComposite(_stream.Get()))
      known = factory->GetComp(GetSupportedTrait(), _context->GetContext());
    if (!known) return E_OUTOFMEMORY;
    AddChannelId(ref.channel);
    uint32_t& last = _counters[ref.channel].lastIndex;
    // Indices given later must lie above those that were read: after index 7, the next composite
    // written under this number gets 8.
    last = std::max(last, ref.index);
    _known.emplace_back(known, ref, 0, true);
    ++_awaitedCount;
  }
  composite = std::move(known);
  return result;
}

HRESULT QORSGChannel::UnStream(CompositePtr& composite) {
  return _surrogate ? _surrogate->UnStream(_context, _stream, composite) : E_FAIL;
}

HRESULT QORSGChannel::ReadRecord(CompositePtr& composite) {
  QORSGRef ref;
  HRESULT result = _stream->ReadRef(ref);
  if (SUCCEEDED(result)) result = PushBack(ref, composite);
  if (SUCCEEDED(result)) result = UnStream(composite);
  // Looked up anew, since UnStream may have made further composites and moved the entries. A
  // second record for the same reference doesn't count down again.
  if (SUCCEEDED(result) && std::exchange(FindRef(ref)->isAwaited, false)) --_awaitedCount;
  return result;
}

HRESULT QORSGChannel::FlushForUnStream(Composites& read) {
  if (!_stream || _stream->IsLockedOnRead()) return E_FAIL;
  uint32_t length;
  const HRESULT result = _stream->ReadUInt32(length);
  if (FAILED(result) || length == 0) return result;

  // Nothing is taken from a damaged block.
  const uint32_t begin = _stream->GetCurrentPosition();
  // With begin at 100 and a length of 24, the records end at 120 and the next block starts at 124.
  const uint32_t end = begin + length - ChecksumSize;
  if (!_stream->PassCheckedBytes(length)) return E_FAIL;
  _stream->SetCurrentPosition(begin);
  while (_stream->GetCurrentPosition() < end) {
    CompositePtr composite;
    const HRESULT recordResult = ReadRecord(composite);
    if (FAILED(recordResult)) return recordResult;
    read.push_back(std::move(composite));
  }
  // A record that ran into the checksum, or a composite of this channel that was referred to but
  // had no record, makes the block fail.
  if (_stream->GetCurrentPosition() != end || !IsComplete()) return E_FAIL;
  return _stream->SetCurrentPosition(end + ChecksumSize);
}
