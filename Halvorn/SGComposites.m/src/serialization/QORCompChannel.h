#pragma once

#include "serialization/QORCompSerializationSurrogate.h"

// Carries the composites of one kind through a serialization context: numbers them, has its surrogate write
// each one once, and makes those that references name when reading.
class QOR_EXPORT QORCompChannel : public QORSGComposite {
 public:
  using Ptr = QORCompositeTPtr<QORCompChannel>;
  using CompositePtr = QORCompositeTPtr<QORSGComposite>;
  using SurrogatePtr = QORCompSerializationSurrogate::Ptr;
  using StreamPtr = QORCompStream::Ptr;
  using Composites = std::vector<CompositePtr>;

  static constexpr QORTraitRawInfo Trait() {
    return {"6CDC9398-AF7F-4525-B59B-333CA959C0B6", QORTraitRawInfo::Single};
  }

  // The own number comes first; others follow when it has no more room for objects.
  virtual uint16_t GetChannelId() const = 0;
  virtual HRESULT GetChannelIds(std::vector<uint16_t>& ids) const = 0;
  virtual SurrogatePtr GetSurrogate() const = 0;
  virtual HRESULT SetSurrogate(SurrogatePtr surrogate) = 0;
  virtual uint16_t GetSurrogateVersion() const = 0;
  virtual HRESULT SetSurrogateVersion(uint16_t version) = 0;
  virtual QORTraitRawInfo GetSupportedTrait() const = 0;

 protected:
  friend class QORSGSerializationContext;

  // Gives up the numbers so far.
  virtual HRESULT SetChannelId(uint16_t id) = 0;
  virtual HRESULT AddChannelId(uint16_t id) = 0;
  // Begins anew, but knows its composites further on.
  virtual HRESULT SetStream(const StreamPtr& stream) = 0;

  // Writes the composite, at once or after the one that is being written. S_FALSE when that was done before.
  virtual HRESULT PushBack(const CompositePtr& composite, QORSGRef& ref) = 0;
  // The composite of a reference; S_OK for a new one, which is still to be filled, S_FALSE for a known one.
  virtual HRESULT PushBack(const QORSGRef& ref, CompositePtr& composite) = 0;
  // Null for an unknown one.
  virtual CompositePtr Find(const QORSGRef& ref) = 0;
  // Whether all that was made for references was also read.
  virtual bool IsComplete() const = 0;

  // A block is all that the channel carries, with a checksum.
  virtual HRESULT FlushForStream() = 0;
  virtual HRESULT FlushForUnStream(Composites& read) = 0;

  // One composite without its reference, as a part of another.
  virtual HRESULT Stream(const CompositePtr& composite, const StreamPtr& target) = 0;
  virtual HRESULT UnStream(CompositePtr& composite) = 0;
};
