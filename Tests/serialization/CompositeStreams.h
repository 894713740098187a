/*
 * Turns composites into bytes and back for the serialization tests. Write sets a new stream on the
 * context, streams the header and the root, writes the root's reference and flushes; Read goes the
 * same way and then asks the context for the root by that reference. Each step runs only if the
 * ones before succeeded. The overloads without a context make a new one, so nothing is remembered
 * between writing and reading.
 */
#pragma once

#include <vector>

#include "composites/QORSGCompositesFactory.h"
#include "composites/QORSGContext.h"
#include "serialization/QORCompSerializationContext.h"
#include "serialization/QORSGStreamBuffer.h"

// Composites as bytes in memory: header, reference of the root, channels.
namespace CompositeStreams {

using Bytes = std::vector<uint8_t>;
using CompositePtr = QORCompositeTPtr<QORSGComposite>;
using Context = QORCompSerializationContext::Ptr;

inline const QORCompositeTPtr<QORSGCompositesFactory>& Factory() {
  return QORSGContext::Get(QORSGContext::Default).GetSGCompositesFactory();
}

inline QORCompStream::Ptr MakeStream(const Bytes& bytes = {}) {
  const QORCompStream::Ptr stream(new QORSGStreamBuffer);
  stream->WriteData(bytes.data(), static_cast<uint32_t>(bytes.size()));
  // Writing leaves the position at the end, and readers start from the front.
  stream->SetCurrentPosition(0);
  return stream;
}

inline Context MakeContext(const QORCompStream::Ptr& stream) {
  Context context;
  return SUCCEEDED(Factory()->GetSerializationContext(stream, context)) ? context : nullptr;
}

inline Bytes GetBytes(const QORCompStream::Ptr& stream) {
  Bytes bytes(stream->GetLength());
  stream->SetCurrentPosition(0);
  stream->ReadData(bytes.data(), static_cast<uint32_t>(bytes.size()));
  return bytes;
}

// Empty when that fails.
inline Bytes Write(const Context& context, const CompositePtr& root) {
  const QORCompStream::Ptr stream = MakeStream();
  QORSGRef ref;
  // Stream gives ref its value, so WriteRef has to come after it, and the flush comes last.
  const bool isWritten = SUCCEEDED(context->SetStream(stream)) && SUCCEEDED(context->StreamHeaderInfo()) &&
                         SUCCEEDED(context->Stream(root, ref)) && SUCCEEDED(stream->WriteRef(ref)) &&
                         SUCCEEDED(context->FlushStream());
  return isWritten ? GetBytes(stream) : Bytes();
}
inline Bytes Write(const CompositePtr& root) {
  return Write(MakeContext(nullptr), root);
}

inline HRESULT Read(const Context& context, const Bytes& bytes, CompositePtr& root) {
  const QORCompStream::Ptr stream = MakeStream(bytes);
  QORSGRef ref;
  QORCompSerializationContext::Composites read;
  HRESULT result = context->SetStream(stream);
  if (SUCCEEDED(result)) result = context->UnStreamHeaderInfo();
  if (SUCCEEDED(result)) result = stream->ReadRef(ref);
  if (SUCCEEDED(result)) result = context->FlushUnStream(read);
  // The first step that touches root, so after an earlier failure it keeps what it had.
  return SUCCEEDED(result) ? context->UnStream(ref, root) : result;
}
inline HRESULT Read(const Bytes& bytes, CompositePtr& root) {
  return Read(MakeContext(nullptr), bytes, root);
}

template <class Kind>
QORCompositeTPtr<Kind> ReadAs(const Bytes& bytes) {
  CompositePtr root;
  const bool isRead =
      SUCCEEDED(Read(bytes, root)) && root && root->GetTrait().GetTraitGUID() == Kind::Trait().GetTraitGUID();
  return isRead ? static_cast<Kind*>(root.Get()) : nullptr;
}

}  // namespace CompositeStreams
