#pragma once

#include "serialization/QORCompChannel.h"

class QORSGCompositesFactory;

// What is written along with a composite.
enum QORSGPropagationPolicy : uint32_t {
  QORSGPropagateNothing = 0,
  QORSGPropagateOwner = 1,
  QORSGPropagateChildren = 2,
  QORSGPropagateParents = 4,
  QORSGPropagateAll = 7
};

// Turns composites, and all that they refer to, into a stream and back. There is a channel for each kind that
// can be written; the composites factory makes contexts that have them.
//
// Writing: SetStream, StreamHeaderInfo, Stream for every composite that matters to the caller, who writes
// their references in between, FlushStream, and FlushBuffer of the stream. Reading: SetStream,
// UnStreamHeaderInfo, the references, FlushUnStream. UnStream answers composites before and after that;
// before, they are still empty.
//
// A stream is refused as a whole when anything in it is damaged. Composites that were written or read live at
// least as long as the context.
class QOR_EXPORT QORCompSerializationContext : public QORSGComposite {
 public:
  using Ptr = QORCompositeTPtr<QORCompSerializationContext>;
  using CompositePtr = QORCompositeTPtr<QORSGComposite>;
  using StreamPtr = QORCompStream::Ptr;
  using Composites = std::vector<CompositePtr>;

  static constexpr QORTraitRawInfo Trait() {
    return {"2AE5AE07-D137-4535-BAB7-5574225E0A4C", QORTraitRawInfo::Single};
  }

  // Of the format: that of the stream that was read last.
  virtual HRESULT GetCurrentVersion(uint32_t& major, uint32_t& minor, uint32_t& revision) const = 0;
  virtual HRESULT SetStream(const StreamPtr& stream) = 0;
  virtual HRESULT BorrowStream(QOROnStackBorrowPtr<QORCompStream>& stream) const = 0;
  virtual HRESULT GetFactory(QORCompositeTPtr<QORSGCompositesFactory>& factory) const = 0;

  virtual HRESULT AddChannel(const QORTraitRawInfo& kind, const QORCompChannel::Ptr& channel) = 0;
  virtual HRESULT RemoveChannel(const QORTraitRawInfo& kind) = 0;
  virtual HRESULT BorrowChannel(const QORTraitRawInfo& kind,
                                QOROnStackBorrowPtr<QORCompChannel>& channel) const = 0;
  virtual HRESULT RequestChannelId(const QORTraitRawInfo& kind, uint16_t& id) = 0;
  virtual bool IsStreamable(const QORTraitRawInfo& kind) const = 0;

  // For one composite and what it owns; for all when that is null.
  virtual HRESULT SetPropagationPolicy(QORSGPropagationPolicy policy, const void* composite) = 0;
  virtual HRESULT GetPropagationPolicy(QORSGPropagationPolicy& policy, const void*& composite) const = 0;

  virtual HRESULT StreamHeaderInfo() = 0;
  // A context reads streams of one origin only; the second form takes over their identity instead.
  virtual HRESULT UnStreamHeaderInfo() = 0;
  virtual HRESULT UnStreamHeaderInfo2() = 0;
  virtual HRESULT Stream(const CompositePtr& composite, QORSGRef& ref) = 0;
  virtual HRESULT UnStream(const QORSGRef& ref, CompositePtr& composite) = 0;
  virtual HRESULT FlushStream() = 0;
  // Appends what was read.
  virtual HRESULT FlushUnStream(Composites& read) = 0;

  // What is written where there is no composite.
  virtual bool IsANullRef(const QORSGRef& ref) const = 0;
  virtual HRESULT GetNullRef(QORSGRef& ref) const = 0;

 protected:
  friend class QORCompSerializationSurrogateHelper;

  // What a composite holds as one of the given kind, without a reference.
  virtual HRESULT Stream(const CompositePtr& composite, const QORTraitRawInfo& kind,
                         const StreamPtr& stream) = 0;
  virtual HRESULT UnStream(CompositePtr& composite, const QORTraitRawInfo& kind) = 0;
};
