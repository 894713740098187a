/*
 * Writes and reads the values that have no fixed bytes of their own: references, texts, buffers
 * and composites. Texts and buffers check their length against the stream before they take memory
 * for it. A composite is left to the context, which trades it for a reference, and only the
 * reference goes into the stream at hand.
 */
#include "serialization/QORSGSerializationSurrogateTemplate.h"

#include <string>

#include "composites/QORSGCompositesFactory.h"
#include "composites/QORSGContext.h"
#include "io/QORIOBuffer.h"

using Text = QORSGSerializationSurrogateTemplate<QORUnicodeString>;
using Reference = QORSGSerializationSurrogateTemplate<QORSGRef>;
using Buffer = QORSGSerializationSurrogateTemplate<QORCompositeTPtr<QORIOBuffer>>;
using Composite = QORSGSerializationSurrogateTemplate<QORCompositeTPtr<QORSGComposite>>;

HRESULT Reference::Stream(const ContextPtr&, const StreamPtr& stream, const QORSGRef& ref) {
  return stream ? stream->WriteRef(ref) : E_INVALIDARG;
}

HRESULT Reference::UnStream(const ContextPtr&, const StreamPtr& stream, QORSGRef& ref) {
  return stream ? stream->ReadRef(ref) : E_INVALIDARG;
}

HRESULT Text::Stream(const ContextPtr&, const StreamPtr& stream, const QORUnicodeString& text) {
  if (!stream) return E_INVALIDARG;
  // Counts bytes, not characters, to match what WriteData takes and UnStream reads.
  const auto length = static_cast<uint32_t>(text.GetLengthInByte());
  const HRESULT result = stream->WriteUInt32(length);
  return FAILED(result) ? result : stream->WriteData(text.ConvertToChar(), length);
}

HRESULT Text::UnStream(const ContextPtr&, const StreamPtr& stream, QORUnicodeString& text) {
  uint32_t length;
  if (!stream) return E_INVALIDARG;
  if (FAILED(stream->ReadUInt32(length)) || !stream->CanRead(length)) return E_FAIL;
  // The bytes go into a string first, so the text changes only when all of them are there.
  std::string bytes(length, '\0');
  stream->ReadData(bytes.data(), length);
  text = QORUnicodeString(bytes);
  return S_OK;
}

HRESULT Buffer::Stream(const ContextPtr&, const StreamPtr& stream, const BufferPtr& buffer) {
  if (!stream) return E_INVALIDARG;
  // Null and an empty buffer both write a length of 0 and nothing else, so the reader can't tell
  // them apart.
  const uint32_t length = buffer ? buffer->GetLength() : 0;
  const HRESULT result = stream->WriteUInt32(length);
  return FAILED(result) || length == 0 ? result : stream->WriteData(buffer->GetData(), length);
}

HRESULT Buffer::UnStream(const ContextPtr&, const StreamPtr& stream, BufferPtr& buffer) {
  uint32_t length;
  if (!stream) return E_INVALIDARG;
  if (FAILED(stream->ReadUInt32(length)) || !stream->CanRead(length)) return E_FAIL;
  // Fills a new buffer instead of the given one, so others who hold the former buffer keep its
  // content.
  const BufferPtr read = QORSGContext::Get(QORSGContext::Default).GetSGCompositesFactory()->GetBuffer();
  const HRESULT result = read->SetLength(length);
  if (FAILED(result)) return result;
  buffer = read;
  return stream->ReadData(read->GetData(), length);
}

HRESULT Composite::Stream(const ContextPtr& context, const StreamPtr& stream, const CompositePtr& composite) {
  if (!context || !stream) return E_INVALIDARG;
  QORSGRef ref;
  // Comes before WriteRef because the reference is known only once the context has dealt with the
  // composite.
  const HRESULT result = context->Stream(composite, ref);
  return FAILED(result) ? result : stream->WriteRef(ref);
}

HRESULT Composite::UnStream(const ContextPtr& context, const StreamPtr& stream, CompositePtr& composite) {
  if (!context || !stream) return E_INVALIDARG;
  QORSGRef ref;
  const HRESULT result = stream->ReadRef(ref);
  // The reference alone yields no composite: the context finds the one it stands for.
  return FAILED(result) ? result : context->UnStream(ref, composite);
}
