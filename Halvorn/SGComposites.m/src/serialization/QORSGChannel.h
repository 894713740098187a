#pragma once

#include <unordered_map>

#include "serialization/QORCompSerializationContext.h"

class QOR_EXPORT QORSGChannel : public QORSGCompositeHost1<QORCompChannel, QORSGComposite> {
 public:
  // The context, which it doesn't keep alive, must outlive all use of the channel.
  QORSGChannel(const QORCompSerializationContext::Ptr& context, StreamPtr stream, SurrogatePtr surrogate);

  uint16_t GetChannelId() const override { return _ownId; }
  HRESULT GetChannelIds(std::vector<uint16_t>& ids) const override;
  SurrogatePtr GetSurrogate() const override { return _surrogate; }
  HRESULT SetSurrogate(SurrogatePtr surrogate) override;
  uint16_t GetSurrogateVersion() const override;
  HRESULT SetSurrogateVersion(uint16_t version) override;
  QORTraitRawInfo GetSupportedTrait() const override;

 protected:
  HRESULT SetChannelId(uint16_t id) override;
  HRESULT AddChannelId(uint16_t id) override;
  HRESULT SetStream(const StreamPtr& stream) override;
  HRESULT PushBack(const CompositePtr& composite, QORSGRef& ref) override;
  HRESULT PushBack(const QORSGRef& ref, CompositePtr& composite) override;
  CompositePtr Find(const QORSGRef& ref) override;
  bool IsComplete() const override { return _awaitedCount == 0; }
  HRESULT FlushForStream() override;
  HRESULT FlushForUnStream(Composites& read) override;
  HRESULT Stream(const CompositePtr& composite, const StreamPtr& target) override;
  HRESULT UnStream(CompositePtr& composite) override;

 private:
  struct Known {
    CompositePtr composite;
    QORSGRef ref;
    uint32_t pass = 0;       // in which it was written last
    bool isAwaited = false;  // made for a reference and not read yet
  };

  // Null for an unknown one.
  Known* Find(const QORSGComposite* composite);
  Known* FindRef(const QORSGRef& ref);
  void BeginPass();
  HRESULT MakeRef(QORSGRef& ref);
  HRESULT WriteWaiting();
  HRESULT WriteRecord(const CompositePtr& composite, const QORSGRef& ref);
  HRESULT ReadRecord(CompositePtr& composite);

  QORCompositeTWeakPtr<QORCompSerializationContext> _context;
  StreamPtr _stream;
  SurrogatePtr _surrogate;

  uint16_t _ownId = 0xFFFF;
  uint16_t _currentId = 0xFFFF;  // that new composites are numbered under
  std::vector<uint16_t> _ids;    // in the order they came
  // The last one that was given under each number, also under those that went to other channels.
  struct Counter {
    uint32_t lastIndex = 0;
    bool isOwn = false;
  };
  std::unordered_map<uint16_t, Counter> _counters;
  std::vector<Known> _known;
  // Positions among those. Each is brought up to date when somebody looks there: who only writes or only
  // reads needs one of them.
  std::unordered_map<const QORSGComposite*, size_t> _byComposite;
  std::unordered_map<QORSGRef, size_t> _byRef;
  uint32_t _awaitedCount = 0;

  uint32_t _pass = 0;
  StreamPtr _records;  // of the current pass
  std::vector<std::pair<CompositePtr, QORSGRef>> _waiting;
};
