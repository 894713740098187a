/*
 * Writes and reads whole streams of composites: a header that lists the channels, then the
 * caller's part, then one block for each channel. SetStream must come before any composite is
 * streamed, as it makes the channels drop what they have gathered, and the flush comes last.
 * References are resolved through _kinds, which leads from a channel's number to its kind and so
 * to the channel. Until FlushUnStream has gone through the blocks, an unknown reference makes an
 * empty composite to be filled later; afterwards it is an error.
 */
#include "serialization/QORSGSerializationContext.h"

#include "System/QORCheck.h"
#include "composites/QORSGCompositesFactory.h"
#include "composites/QORSGContext.h"

namespace {

constexpr uint32_t NoIndex = 0xFFFFFFFF;
// 0xFFFF is left out: a cleared reference has it as its channel, and so has a channel that was
// given no number yet.
constexpr uint32_t MaxId = 0xFFFE;

// The tag doesn't matter.
bool IsSameKind(const QORTraitRawInfo& a, const QORTraitRawInfo& b) {
  return a.GetTraitGUID() == b.GetTraitGUID() && a.GetCompositeMode() == b.GetCompositeMode();
}

HRESULT ReportUnknownKind() {
  CheckFailure__(
      "A stream holds composites of a kind that the context has no channel for, or its factory no "
      "surrogate: none are read",
      __FILE__, __LINE__);
  return E_FAIL;
}

}  // namespace

QORSGSerializationContext::Ptr QORSGSerializationContext::Create(QORSGContext* context,
                                                                 const FactoryPtr& factory) {
  return new QORSGSerializationContext(context, factory, false);
}

QORSGSerializationContext::Ptr QORSGSerializationContext::CreateForQMV(QORSGContext* context,
                                                                       const FactoryPtr& factory) {
  return new QORSGSerializationContext(context, factory, true);
}

QORSGSerializationContext::QORSGSerializationContext(QORSGContext* context, const FactoryPtr& factory,
                                                     bool isForQMV)
    : QORSGCompositeHost(context), _isForQMV(isForQMV), _factory(factory) {
  if (!_factory)
    _factory = (context ? *context : QORSGContext::Get(QORSGContext::Default)).GetSGCompositesFactory();
}

HRESULT QORSGSerializationContext::GetCurrentVersion(uint32_t& major, uint32_t& minor,
                                                     uint32_t& revision) const {
  major = _version.major, minor = _version.minor, revision = _version.revision;
  return S_OK;
}

HRESULT QORSGSerializationContext::SetStream(const StreamPtr& stream) {
  for (const Channel& channel : _channels) {
    const HRESULT result = channel.channel->SetStream(stream);
    if (FAILED(result)) return result;
  }
  _stream = stream;
  // References in the new stream may again name composites that nobody knows yet.
  _isComplete = false;
  return S_OK;
}

HRESULT QORSGSerializationContext::BorrowStream(QOROnStackBorrowPtr<QORCompStream>& stream) const {
  stream.Lend(_stream.Get());
  return S_OK;
}

HRESULT QORSGSerializationContext::GetFactory(FactoryPtr& factory) const {
  factory = _factory;
  return S_OK;
}

// Channels.

QORCompChannel* QORSGSerializationContext::FindChannel(const QORTraitRawInfo& kind) const {
  for (const Channel& channel : _channels) {
    if (IsSameKind(channel.kind, kind)) return channel.channel.Get();
  }
  return nullptr;
}

QORCompChannel* QORSGSerializationContext::FindChannel(uint16_t id) const {
  // The way by the kind finds the channel under its further numbers and under those of streams
  // that were read, not just under its own.
  const auto kind = _kinds.find(id);
  return kind != _kinds.end() ? FindChannel(kind->second) : nullptr;
}

HRESULT QORSGSerializationContext::AddChannel(const QORTraitRawInfo& kind,
                                              const QORCompChannel::Ptr& channel) {
  if (!channel) return E_INVALIDARG;
  if (FindChannel(kind)) return E_FAIL;
  _channels.push_back({kind, channel});
  uint16_t id;
  const HRESULT result = RequestChannelId(kind, id);
  return FAILED(result) ? result : channel->SetChannelId(id);
}

HRESULT QORSGSerializationContext::RemoveChannel(const QORTraitRawInfo& kind) {
  // The numbers of the channel stay in _kinds. RequestChannelId therefore doesn't give them out
  // again, and a later channel of the same kind is found under them.
  const auto removed =
      std::erase_if(_channels, [&](const Channel& channel) { return IsSameKind(channel.kind, kind); });
  return removed ? S_OK : E_INVALIDARG;
}

HRESULT QORSGSerializationContext::BorrowChannel(const QORTraitRawInfo& kind,
                                                 QOROnStackBorrowPtr<QORCompChannel>& channel) const {
  return channel.Lend(FindChannel(kind));
}

HRESULT QORSGSerializationContext::RequestChannelId(const QORTraitRawInfo& kind, uint16_t& id) {
  // Streams that were read may have brought some numbers along.
  while (_nextId <= MaxId && _kinds.contains(static_cast<uint16_t>(_nextId))) ++_nextId;
  // _nextId has 32 bits so that it can step past 0xFFFE and stay there instead of starting again
  // at 0. If it is 0 and a stream brought 0 and 1 along, the loop stops at 2.
  if (_nextId > MaxId) return E_OUTOFMEMORY;
  id = static_cast<uint16_t>(_nextId++);
  _kinds.emplace(id, kind);
  return S_OK;
}

HRESULT QORSGSerializationContext::SetPropagationPolicy(QORSGPropagationPolicy policy,
                                                        const void* composite) {
  _policy = policy;
  _policyComposite = composite;
  return S_OK;
}

HRESULT QORSGSerializationContext::GetPropagationPolicy(QORSGPropagationPolicy& policy,
                                                        const void*& composite) const {
  policy = _policy;
  composite = _policyComposite;
  return S_OK;
}

// References.

HRESULT QORSGSerializationContext::GetNullRef(QORSGRef& ref) const {
  // Null needs a channel of its own kind: without one for QORSGComposite itself, no null can be
  // written.
  const QORCompChannel* const channel = FindChannel(QORSGComposite::Trait());
  if (!channel) return E_FAIL;
  ref = {channel->GetChannelId(), NoIndex};
  return S_OK;
}

bool QORSGSerializationContext::IsANullRef(const QORSGRef& ref) const {
  if (ref.index != NoIndex) return false;
  // The kind decides, not the number, because the stream may number that channel differently from
  // this context.
  const auto kind = _kinds.find(ref.channel);
  return kind != _kinds.end() && IsSameKind(kind->second, QORSGComposite::Trait());
}

HRESULT QORSGSerializationContext::Stream(const CompositePtr& composite, QORSGRef& ref) {
  if (!composite) return GetNullRef(ref);
  QORCompChannel* const channel = FindChannel(composite->GetTrait());
  // From here on the channels know composites that others hold, which makes FlushUnStream check
  // all blocks before it reads one.
  _holdsComposites = true;
  return channel ? channel->PushBack(composite, ref) : E_FAIL;
}

HRESULT QORSGSerializationContext::UnStream(const QORSGRef& ref, CompositePtr& composite) {
  if (!QORSGIsValidRef(ref)) return E_INVALIDARG;
  // Must come before the channel is asked: PushBack would take the index of null for that of a new
  // composite and wait for its record.
  if (IsANullRef(ref)) {
    composite = nullptr;
    return S_OK;
  }
  QORCompChannel* const channel = FindChannel(ref.channel);
  if (!channel) return E_FAIL;
  // While the stream is being read, the composite may still be empty when it is returned. Its
  // record is read in FlushUnStream.
  if (!_isComplete) return channel->PushBack(ref, composite);
  CompositePtr known = channel->Find(ref);
  if (!known) return E_FAIL;
  composite = std::move(known);
  return S_FALSE;
}

HRESULT QORSGSerializationContext::Stream(const CompositePtr& composite, const QORTraitRawInfo& kind,
                                          const StreamPtr& stream) {
  // This form writes what the surrogate of the given kind writes, straight into the given stream.
  // It makes no reference and no record, and the channel doesn't remember the composite.
  if (!composite || !composite->IsTraitSupported(kind.GetTraitGUID())) return E_INVALIDARG;
  QORCompChannel* const channel = FindChannel(kind);
  return channel ? channel->Stream(composite, stream) : E_FAIL;
}

HRESULT QORSGSerializationContext::UnStream(CompositePtr& composite, const QORTraitRawInfo& kind) {
  if (!composite || !composite->IsTraitSupported(kind.GetTraitGUID())) return E_INVALIDARG;
  QORCompChannel* const channel = FindChannel(kind);
  return channel ? channel->UnStream(composite) : E_FAIL;
}

// Writing.

HRESULT QORSGSerializationContext::StreamHeaderInfo() {
  if (!_stream) return E_FAIL;
  HRESULT result = _stream->WriteData(&_version, sizeof(_version));
  // Once a write has failed, result keeps the failure and the later steps are passed over.
  if (SUCCEEDED(result) && HasIdentity()) {
    uint8_t identity[16];
    _identity.get(identity);
    result = _stream->WriteData(identity, sizeof(identity));
  }
  if (SUCCEEDED(result)) result = _stream->WriteUInt16(static_cast<uint16_t>(_channels.size()));
  for (const Channel& channel : _channels) {
    if (SUCCEEDED(result)) result = WriteChannelInfo(channel);
  }
  return result;
}

HRESULT QORSGSerializationContext::WriteChannelInfo(const Channel& channel) {
  const QORCompChannel::SurrogatePtr surrogate = channel.channel->GetSurrogate();
  if (!surrogate) return E_FAIL;
  // The layout follows _version, which ReadHeader sets to that of the stream it read. Up to 0.0.2
  // the entry is a number and the GUID of the kind, 0.0.3 adds the surrogate's version, and 0.0.4
  // names the surrogate instead of the kind.
  const bool isSurrogateNamed = CompareVersionGE(SurrogateGUIDs);
  HRESULT result = _stream->WriteUInt16(channel.channel->GetChannelId());
  if (SUCCEEDED(result))
    result = _stream->WriteGUID(isSurrogateNamed ? surrogate->GetGUID() : channel.kind.GetTraitGUID());
  if (SUCCEEDED(result) && CompareVersionGE(SurrogateVersions))
    result = _stream->WriteUInt16(channel.channel->GetSurrogateVersion());
  return result;
}

HRESULT QORSGSerializationContext::FlushStream() {
  if (!_stream || _stream->IsLockedOnWrite()) return E_FAIL;
  HRESULT result = _stream->WriteUInt16(static_cast<uint16_t>(_channels.size()));
  std::vector<uint16_t> ids;
  for (const Channel& channel : _channels) {
    const uint16_t ownId = channel.channel->GetChannelId();
    channel.channel->GetChannelIds(ids);
    // The channel lists its own number among the others, but that one is written separately in
    // front of them.
    std::erase(ids, ownId);
    if (SUCCEEDED(result)) result = _stream->WriteUInt16(ownId);
    if (SUCCEEDED(result)) result = _stream->WriteUInt16(static_cast<uint16_t>(ids.size()));
    for (const uint16_t id : ids) {
      if (SUCCEEDED(result)) result = _stream->WriteUInt16(id);
    }
  }
  // The blocks come after the whole table of numbers, since a record in the first block may
  // already refer to a further number of the last channel.
  for (const Channel& channel : _channels) {
    if (SUCCEEDED(result)) result = _stream->WriteUInt16(channel.channel->GetChannelId());
    if (SUCCEEDED(result)) result = channel.channel->FlushForStream();
  }
  return result;
}

// Reading.

HRESULT QORSGSerializationContext::ReadHeader(bool takesOverIdentity) {
  Version version;
  // Each part is compared by itself. With 0.0.4 as the newest, 0.0.5 is refused before anything
  // else is read.
  if (!_stream || FAILED(_stream->ReadData(&version, sizeof(version))) || version.major > Newest.major ||
      version.minor > Newest.minor || version.revision > Newest.revision)
    return E_FAIL;
  // Set before HasIdentity is asked, as the answer depends on the version that was read.
  _version = version;
  _isComplete = false;
  if (HasIdentity() && FAILED(ReadIdentity(takesOverIdentity))) return E_FAIL;
  return UnStreamChannelInformation();
}

HRESULT QORSGSerializationContext::ReadIdentity(bool takesOver) {
  uint8_t bytes[16];
  if (FAILED(_stream->ReadData(bytes, sizeof(bytes)))) return E_FAIL;
  const QORUuid identity = QORUuid::FromBytes(bytes);
  if (takesOver) {
    _identity = identity;
  } else if (_readIdentity.IsNull()) {
    _readIdentity = identity;
  } else if (identity != _readIdentity && _readIdentity != _identity) {
    return E_FAIL;
  }
  return S_OK;
}

HRESULT QORSGSerializationContext::UnStreamChannelInformation() {
  uint16_t count;
  HRESULT result = _factory && SUCCEEDED(_stream->ReadUInt16(count)) ? S_OK : E_FAIL;
  for (uint32_t i = 0; SUCCEEDED(result) && i < count; ++i) result = ReadChannel();
  // Has to wait for the last entry: only then is it known which numbers the stream claims.
  return FAILED(result) ? result : GiveLostIds();
}

HRESULT QORSGSerializationContext::ReadChannel() {
  uint16_t id, version;
  GUID guid;
  if (FAILED(_stream->ReadUInt16(id)) || FAILED(_stream->ReadGUID(guid))) return E_FAIL;
  QORCompChannel::SurrogatePtr surrogate;
  // From 0.0.4 on the GUID names a surrogate, and the kind follows from it. In older streams it is
  // the kind's own.
  if (CompareVersionGE(SurrogateGUIDs)) {
    surrogate = _factory->GetSerializationSurrogateByGUID(guid);
    if (!surrogate) return _isForQMV ? E_FAIL : ReportUnknownKind();
    guid = surrogate->GetSupportedTrait().GetTraitGUID();
  }
  const QORTraitRawInfo kind = _factory->GetTraitByGUID(guid);
  QORCompChannel* const channel = FindChannel(kind);
  if (!channel) return _isForQMV ? E_FAIL : ReportUnknownKind();
  const auto [known, isNew] = _kinds.try_emplace(id, kind);
  // The stream's numbering wins, since its references use it. The channel for the kind takes the
  // number over, and whichever had it before gets another one in GiveLostIds. A number new to the
  // context just enters _kinds and comes to the channel with the first reference under it.
  if (!isNew && !IsSameKind(known->second, kind)) {
    known->second = kind;
    const HRESULT result = channel->SetChannelId(id);
    if (FAILED(result)) return result;
  }

  const QORCompChannel::SurrogatePtr own = channel->GetSurrogate();
  if (surrogate && (!own || own->GetGUID() != surrogate->GetGUID())) channel->SetSurrogate(surrogate);
  // The streams got versions when the first layout changed.
  if (CompareVersionLT(SurrogateVersions)) return channel->SetSurrogateVersion(1);
  // The channel's own surrogate may still be set to the version of an older stream.
  if (!surrogate && own) surrogate = _factory->GetSerializationSurrogateByGUID(own->GetGUID());
  const uint16_t newest = surrogate ? surrogate->GetVersion() : channel->GetSurrogateVersion();
  // A version above that of the factory's surrogate has a layout that can't be read here.
  if (FAILED(_stream->ReadUInt16(version)) || version > newest) return E_FAIL;
  return channel->SetSurrogateVersion(version);
}

// Channels whose number the stream uses for another kind get a new one.
HRESULT QORSGSerializationContext::GiveLostIds() {
  // Say the context gave 0 to kind A and 1 to kind B, and the stream uses 0 for B. ReadChannel has
  // then set B to 0, while A still believes in 0, which now stands for B. A gets 2, the next free
  // number.
  HRESULT result = S_OK;
  for (const Channel& channel : _channels) {
    const auto kind = _kinds.find(channel.channel->GetChannelId());
    if (kind != _kinds.end() && IsSameKind(kind->second, channel.kind)) continue;
    uint16_t id;
    if (SUCCEEDED(result)) result = RequestChannelId(channel.kind, id);
    if (SUCCEEDED(result)) result = channel.channel->SetChannelId(id);
  }
  return result;
}

HRESULT QORSGSerializationContext::ReadFurtherIds() {
  uint16_t ownId, count, id;
  if (FAILED(_stream->ReadUInt16(ownId)) || FAILED(_stream->ReadUInt16(count))) return E_FAIL;
  QORCompChannel* const channel = FindChannel(ownId);
  for (uint32_t i = 0; i < count; ++i) {
    if (FAILED(_stream->ReadUInt16(id))) return E_FAIL;
    // The numbers of an unknown channel are read all the same, to keep the position right for the
    // next entry.
    if (!channel) continue;
    channel->AddChannelId(id);
    // A number that has a kind already keeps it.
    _kinds.try_emplace(id, _kinds[ownId]);
  }
  return S_OK;
}

HRESULT QORSGSerializationContext::SkipBlock() {
  uint32_t length;
  // The length comes from the stream, so it is checked against what is left before the position
  // moves.
  if (FAILED(_stream->ReadUInt32(length)) || !_stream->CanRead(length)) return E_FAIL;
  return _stream->SetCurrentPosition(_stream->GetCurrentPosition() + length);
}

// Looks ahead, without a change of the position.
bool QORSGSerializationContext::AreBlocksIntact(uint16_t count) {
  const uint32_t begin = _stream->GetCurrentPosition();
  bool isIntact = true;
  for (uint32_t i = 0; i < count && isIntact; ++i) {
    uint16_t id;
    uint32_t length;
    // An empty block consists of its length alone and has no checksum to check.
    isIntact = SUCCEEDED(_stream->ReadUInt16(id)) && SUCCEEDED(_stream->ReadUInt32(length)) &&
               (length == 0 || _stream->PassCheckedBytes(length));
  }
  _stream->SetCurrentPosition(begin);
  return isIntact;
}

HRESULT QORSGSerializationContext::FlushUnStream(Composites& read) {
  uint16_t count;
  if (!_stream || _stream->IsLockedOnRead() || FAILED(_stream->ReadUInt16(count))) return E_FAIL;
  for (uint32_t i = 0; i < count; ++i) {
    if (FAILED(ReadFurtherIds())) return E_FAIL;
  }

  // Composites that others have by now must not get half of a damaged stream.
  if (std::exchange(_holdsComposites, true) && !AreBlocksIntact(count)) return E_FAIL;

  // What one block refers to may lie in another: those behind a damaged one are read, too.
  struct Block {
    QORCompChannel* channel;
    Composites composites;
  };
  std::vector<Block> blocks;
  bool isDamaged = false, isCut = false;
  for (uint32_t i = 0; i < count && !isCut; ++i) {
    uint16_t id;
    if (FAILED(_stream->ReadUInt16(id))) {
      isCut = true;
      break;
    }
    // This is the position of the length, to which a failed block is taken back so that SkipBlock
    // can pass it whole.
    const uint32_t begin = _stream->GetCurrentPosition();
    Block& block = blocks.emplace_back(FindChannel(id));
    if (block.channel && SUCCEEDED(block.channel->FlushForUnStream(block.composites))) continue;
    // A block without a channel is skipped and doesn't count as damage by itself. Composites that
    // others refer to in it can't be resolved anyway.
    isDamaged |= block.channel != nullptr;
    _stream->SetCurrentPosition(begin);
    isCut = FAILED(SkipBlock());
  }
  // Blocks read early may have been complete when they ended, while a later block referred to
  // something new in them. So all channels are asked again.
  for (const Channel& channel : _channels) isDamaged |= !channel.channel->IsComplete();
  for (Block& block : blocks) {
    const QORCompChannel::SurrogatePtr surrogate = block.channel ? block.channel->GetSurrogate() : nullptr;
    // The links can be judged only now, as they may lead to composites from any of the blocks.
    if (surrogate) isDamaged |= FAILED(surrogate->CheckLinks(block.composites));
    // Handed over even if the result is a failure: the caller gets what could be read.
    std::ranges::move(block.composites, std::back_inserter(read));
  }
  _isComplete = true;
  return isDamaged || isCut ? E_FAIL : S_OK;
}
