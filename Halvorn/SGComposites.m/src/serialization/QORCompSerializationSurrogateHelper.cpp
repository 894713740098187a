#include "serialization/QORCompSerializationSurrogateHelper.h"

#include <algorithm>

#include "System/QORCheck.h"
#include "composites/QORSGCompositesFactory.h"
#include "composites/QORSGContext.h"
#include "serialization/QORCompSerializationContext.h"
#include "serialization/QORSGStreamIO.h"

namespace {

// Fills the kind behind the given one; S_FALSE when that is the last.
HRESULT GetBaseKind(const QORSGComposite& composite, const QORTraitRawInfo& kind, QORTraitRawInfo& base) {
  const std::vector<QORTraitRawInfo> traits = composite.GetTraits();
  const auto own = std::ranges::find_if(traits, [&](const QORTraitRawInfo& trait) {
    return trait.GetTraitGUID() == kind.GetTraitGUID() && trait.GetCompositeMode() == kind.GetCompositeMode();
  });
  if (own == traits.end()) return E_FAIL;
  if (own + 1 == traits.end()) return S_FALSE;
  base = own[1];
  return S_OK;
}

HRESULT OpenStream(const QORUnicodeString& uri, QORCompStream::Ptr& stream,
                   QORCompSerializationContext::Ptr& context) {
  QORSGContext& services = QORSGContext::Get(QORSGContext::Default);
  stream = new QORSGStreamIO(services.GetIOManager(), uri);
  return services.GetSGCompositesFactory()->GetSerializationContext(stream, context);
}

}  // namespace

HRESULT QORCompSerializationSurrogateHelper::DumpCompositeToFile(const CompositePtr& composite,
                                                                 const QORUnicodeString& uri) {
  QORCompStream::Ptr stream;
  QORCompSerializationContext::Ptr context;
  QORSGRef root;
  HRESULT result = OpenStream(uri, stream, context);
  if (SUCCEEDED(result)) result = context->StreamHeaderInfo();
  if (SUCCEEDED(result)) result = context->Stream(composite, root);
  if (SUCCEEDED(result)) result = stream->WriteRef(root);
  if (SUCCEEDED(result)) result = context->FlushStream();
  return SUCCEEDED(result) ? stream->FlushBuffer() : result;
}

QORCompSerializationSurrogateHelper::CompositePtr
QORCompSerializationSurrogateHelper::RecoverCompositeFromFile(const QORUnicodeString& uri) {
  QORCompStream::Ptr stream;
  QORCompSerializationContext::Ptr context;
  QORSGRef ref;
  QORCompSerializationContext::Composites read;
  CompositePtr root;
  if (FAILED(OpenStream(uri, stream, context)) || FAILED(context->UnStreamHeaderInfo()) ||
      FAILED(stream->ReadRef(ref)) || FAILED(context->FlushUnStream(read)) ||
      FAILED(context->UnStream(ref, root))) {
    CheckFailure__("A file of composites can't be read", __FILE__, __LINE__, uri.ConvertToChar());
    return nullptr;
  }
  return root;
}

HRESULT QORCompSerializationSurrogateHelper::StreamCompInheritance(const QORTraitRawInfo& kind,
                                                                   ContextPtr context,
                                                                   const StreamPtr& stream,
                                                                   const CompositePtr& composite) {
  if (!context || !composite) return E_INVALIDARG;
  QORTraitRawInfo base;
  const HRESULT result = GetBaseKind(*composite, kind, base);
  return result == S_OK ? context->Stream(composite, base, stream) : FAILED(result) ? result : S_OK;
}

HRESULT QORCompSerializationSurrogateHelper::UnStreamCompInheritance(const QORTraitRawInfo& kind,
                                                                     ContextPtr context, const StreamPtr&,
                                                                     CompositePtr& composite) {
  if (!context || !composite) return E_INVALIDARG;
  QORTraitRawInfo base;
  const HRESULT result = GetBaseKind(*composite, kind, base);
  return result == S_OK ? context->UnStream(composite, base) : FAILED(result) ? result : S_OK;
}
