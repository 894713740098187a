/*
 * Does once, for each kind of composite, what its surrogate needs around the actual data, so that
 * a derived class supplies just Write and Read. Both directions check the arguments, let the
 * helper handle what the kind inherits, and then pass the composite on as a Kind. The inherited
 * part therefore comes first in the stream, and a failure there ends the call before the derived
 * class is asked.
 */
#pragma once

#include "serialization/QORCompSerializationContext.h"
#include "serialization/QORCompSerializationSurrogateHelper.h"

// What the surrogates of this library share: each derives from this for its kind of composite, and writes and
// reads what the kind adds to its base.
template <class Kind>
class QORSGSerializationSurrogate
    : public QORSGCompositeHost1<QORCompSerializationSurrogate, QORSGComposite> {
 public:
  QORSGSerializationSurrogate(const GUID& guid, uint16_t version) : _guid(guid), _version(version) {}

  GUID GetGUID() const override { return _guid; }
  uint16_t GetVersion() const override { return _version; }
  // Takes any number; a derived class may ask GetVersion to choose the format it reads or writes.
  HRESULT SetVersion(uint16_t version) override { return _version = version, S_OK; }
  QORTraitRawInfo GetSupportedTrait() const override { return Kind::Trait(); }

  HRESULT PreStream(const ContextPtr&, const CompositePtr& composite, CompositePtr& written) override {
    written = composite;
    return composite ? S_OK : E_FAIL;
  }
  HRESULT Stream(const ContextPtr& context, const StreamPtr& stream, const CompositePtr& composite) override {
    if (!context || !stream || !IsOfKind(composite)) return E_INVALIDARG;
    const HRESULT result = QORCompSerializationSurrogateHelper::StreamCompInheritance(
        Kind::Trait(), context.Get(), stream, composite);
    // The cast checks nothing itself and relies on IsOfKind above.
    return FAILED(result) ? result : Write(context, stream, static_cast<Kind&>(*composite));
  }
  HRESULT UnStream(const ContextPtr& context, const StreamPtr& stream, CompositePtr& composite) override {
    if (!context || !stream || !IsOfKind(composite)) return E_INVALIDARG;
    const HRESULT result = QORCompSerializationSurrogateHelper::UnStreamCompInheritance(
        Kind::Trait(), context.Get(), stream, composite);
    // By now the inherited part has been read, so a failing Read doesn't undo that.
    return FAILED(result) ? result : Read(context, stream, static_cast<Kind&>(*composite));
  }

 protected:
  virtual HRESULT Write(const ContextPtr& context, const StreamPtr& stream, Kind& composite) = 0;
  // Reads everything before it changes the composite.
  virtual HRESULT Read(const ContextPtr& context, const StreamPtr& stream, Kind& composite) = 0;

 private:
  // Meshes and topologies differ only in their tags.
  static bool IsOfKind(const CompositePtr& composite) {
    constexpr int tag = Kind::Trait().GetTraitTag();
    // Null is of no kind, so both callers answer it with E_INVALIDARG. A kind without a tag is
    // known by its GUID alone.
    return composite && composite->IsTraitSupported(Kind::Trait().GetTraitGUID()) &&
           (tag == QORTraitRawInfo::NoTag || composite->IsTraitSupported(tag));
  }

  const GUID _guid;
  uint16_t _version;
};
