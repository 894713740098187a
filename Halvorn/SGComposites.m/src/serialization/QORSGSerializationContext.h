#pragma once

#include <unordered_map>

#include "System/QORUuid.h"
#include "serialization/QORCompSerializationContext.h"

// The stream consists of
//   version: three u32; identity: 16 bytes, not in tessellated-geometry files
//   number of channels: u16; for each its number: u16, the GUID of its surrogate and that one's version: u16
//   what the caller writes
//   number of channels: u16; for each its number: u16, the count of its further numbers and these: u16
//   for each channel its number: u16, and its block
// A block is its length: u32, 0 for an empty one, the records and their CRC-32, which both count. A record is
// the reference of a composite and what its surrogate writes.
class QOR_EXPORT QORSGSerializationContext
    : public QORSGCompositeHost1<QORCompSerializationContext, QORSGComposite> {
 public:
  using FactoryPtr = QORCompositeTPtr<QORSGCompositesFactory>;

  // Without channels. Rings that are read belong to the context of the scene graph, which also stands in for
  // a factory that is null. The second form is for tessellated-geometry files.
  static Ptr Create(QORSGContext* context, const FactoryPtr& factory);
  static Ptr CreateForQMV(QORSGContext* context, const FactoryPtr& factory);

  HRESULT GetCurrentVersion(uint32_t& major, uint32_t& minor, uint32_t& revision) const override;
  HRESULT SetStream(const StreamPtr& stream) override;
  HRESULT BorrowStream(QOROnStackBorrowPtr<QORCompStream>& stream) const override;
  HRESULT GetFactory(FactoryPtr& factory) const override;

  HRESULT AddChannel(const QORTraitRawInfo& kind, const QORCompChannel::Ptr& channel) override;
  HRESULT RemoveChannel(const QORTraitRawInfo& kind) override;
  HRESULT BorrowChannel(const QORTraitRawInfo& kind,
                        QOROnStackBorrowPtr<QORCompChannel>& channel) const override;
  HRESULT RequestChannelId(const QORTraitRawInfo& kind, uint16_t& id) override;
  bool IsStreamable(const QORTraitRawInfo& kind) const override { return FindChannel(kind) != nullptr; }

  HRESULT SetPropagationPolicy(QORSGPropagationPolicy policy, const void* composite) override;
  HRESULT GetPropagationPolicy(QORSGPropagationPolicy& policy, const void*& composite) const override;

  HRESULT StreamHeaderInfo() override;
  HRESULT UnStreamHeaderInfo() override { return ReadHeader(false); }
  HRESULT UnStreamHeaderInfo2() override { return ReadHeader(true); }
  HRESULT Stream(const CompositePtr& composite, QORSGRef& ref) override;
  HRESULT UnStream(const QORSGRef& ref, CompositePtr& composite) override;
  HRESULT FlushStream() override;
  HRESULT FlushUnStream(Composites& read) override;

  bool IsANullRef(const QORSGRef& ref) const override;
  HRESULT GetNullRef(QORSGRef& ref) const override;

 protected:
  HRESULT Stream(const CompositePtr& composite, const QORTraitRawInfo& kind,
                 const StreamPtr& stream) override;
  HRESULT UnStream(CompositePtr& composite, const QORTraitRawInfo& kind) override;

 private:
  struct Version {
    uint32_t major, minor, revision;
    friend constexpr auto operator<=>(const Version&, const Version&) = default;
  };
  // First versions with the surrogates' versions and GUIDs; the GUID was that of the kind before. The one
  // before them always had the identity.
  static constexpr Version OptionalIdentity{0, 0, 2};
  static constexpr Version SurrogateVersions{0, 0, 3};
  static constexpr Version SurrogateGUIDs{0, 0, 4};
  static constexpr Version Newest = SurrogateGUIDs;

  struct Channel {
    QORTraitRawInfo kind;
    QORCompChannel::Ptr channel;
  };

  QORSGSerializationContext(QORSGContext* context, const FactoryPtr& factory, bool isForQMV);

  QORCompChannel* FindChannel(const QORTraitRawInfo& kind) const;
  QORCompChannel* FindChannel(uint16_t id) const;
  bool CompareVersionGE(const Version& version) const { return _version >= version; }
  bool CompareVersionLT(const Version& version) const { return _version < version; }
  bool HasIdentity() const { return CompareVersionLT(OptionalIdentity) || !_isForQMV; }
  HRESULT WriteChannelInfo(const Channel& channel);
  HRESULT ReadHeader(bool takesOverIdentity);
  HRESULT ReadIdentity(bool takesOver);
  HRESULT UnStreamChannelInformation();
  HRESULT ReadChannel();
  HRESULT GiveLostIds();
  HRESULT ReadFurtherIds();
  HRESULT SkipBlock();
  bool AreBlocksIntact(uint16_t count);

  Version _version = Newest;
  QORUuid _identity;
  QORUuid _readIdentity{nullptr};  // of the first stream that was read
  const bool _isForQMV;
  bool _holdsComposites = false;  // from earlier streams, which a later one may fill anew
  bool _isComplete = false;       // all was read: no reference can name anything new
  QORSGPropagationPolicy _policy = QORSGPropagateAll;
  const void* _policyComposite = nullptr;
  FactoryPtr _factory;
  StreamPtr _stream;
  std::vector<Channel> _channels;
  std::unordered_map<uint16_t, QORTraitRawInfo> _kinds;  // by the channels' numbers
  uint32_t _nextId = 0;
};
