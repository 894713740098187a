#pragma once

#include "composites/QORSGCompositeHost.h"
#include "serialization/QORCompStream.h"

class QORCompSerializationContext;

// Writes and reads what composites of one kind hold. A new kind becomes streamable with a surrogate in a
// channel of its own, which is added to the context that writes, and to the one that reads. Reading also
// needs a QORSGCompositesFactory of the host's own, whose GetSerializationContext makes that context: it
// knows the kind by GetTraitByGUID, the surrogate by GetSerializationSurrogateByGUID, and makes the
// composites in GetComp. Files of scenes hold the library's kinds only.
class QOR_EXPORT QORCompSerializationSurrogate : public QORSGComposite {
 public:
  using Ptr = QORCompositeTPtr<QORCompSerializationSurrogate>;
  using CompositePtr = QORCompositeTPtr<QORSGComposite>;
  using ContextPtr = QORCompositeTPtr<QORCompSerializationContext>;
  using StreamPtr = QORCompStream::Ptr;

  static constexpr QORTraitRawInfo Trait() {
    return {"BF668640-D4E1-4850-825B-9A7390692219", QORTraitRawInfo::Single};
  }

  // Names the layout in streams, together with the version.
  virtual GUID GetGUID() const = 0;
  virtual uint16_t GetVersion() const = 0;
  // An older one, to read or to write its layout.
  virtual HRESULT SetVersion(uint16_t version) = 0;
  virtual QORTraitRawInfo GetSupportedTrait() const = 0;

  // The composite that is written in place of the given one, usually itself; null for none.
  virtual HRESULT PreStream(const ContextPtr& context, const CompositePtr& composite,
                            CompositePtr& written) = 0;
  virtual HRESULT Stream(const ContextPtr& context, const StreamPtr& stream,
                         const CompositePtr& composite) = 0;
  // Fills a composite, or leaves it as it was when that fails. Others that it refers to may still be empty.
  virtual HRESULT UnStream(const ContextPtr& context, const StreamPtr& stream, CompositePtr& composite) = 0;
  // Whether a reader would accept the links between all that one stream gets.
  virtual bool AreLinksReadable(const ContextPtr&, const std::vector<CompositePtr>&) { return true; }
  // For links that can only be judged when everything was read.
  virtual HRESULT CheckLinks(const std::vector<CompositePtr>&) { return S_OK; }
};
