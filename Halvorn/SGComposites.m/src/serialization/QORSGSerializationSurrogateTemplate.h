/*
 * Chooses by the type of a value how it goes into a stream and comes back. The general template
 * copies bytes, the specializations handle what has a length, a reference or parts, and arrays and
 * maps call the template again for their elements, so that they can be nested. Each type also
 * tells the fewest bytes it takes, which lets an array refuse a count that the rest of the stream
 * can't hold. Both directions must agree on the order, because the stream doesn't name the types.
 */
#pragma once

#include <map>
#include <type_traits>
#include <vector>

#include "System/QORUnicodeString.h"
#include "serialization/QORCompSerializationContext.h"

class QORIOBuffer;

// How surrogates write single values, so that each type looks the same in all streams: plain ones as their
// bytes, texts and buffers behind their length, composites as references, arrays and maps behind their count.
// A value that can't be read stays as it was.
template <class T>
class QORSGSerializationSurrogateTemplate {
  // The bytes of a pointer, or of a type that manages memory, would mean nothing to a reader. Such
  // a type needs a specialization, and without one it doesn't compile.
  static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
  // Numbers report a missing stream with another code than the other types do.
  static constexpr HRESULT NoStream = std::is_arithmetic_v<T> ? E_FAIL : E_INVALIDARG;

 public:
  using ContextPtr = QORCompSerializationContext::Ptr;
  using StreamPtr = QORCompStream::Ptr;
  // Exact here; in the specializations it is a lower bound. Too large a bound would make arrays
  // refuse good streams.
  static constexpr uint32_t MinimumSize = sizeof(T);  // in streams

  static HRESULT Stream(const ContextPtr&, const StreamPtr& stream, const T& value) {
    return stream ? stream->WriteData(&value, sizeof(T)) : NoStream;
  }
  static HRESULT UnStream(const ContextPtr&, const StreamPtr& stream, T& value) {
    return stream ? stream->ReadData(&value, sizeof(T)) : NoStream;
  }
};

// Goes through the stream's own functions for references instead of copying the bytes of the
// object.
template <>
class QOR_EXPORT QORSGSerializationSurrogateTemplate<QORSGRef> {
 public:
  using ContextPtr = QORCompSerializationContext::Ptr;
  using StreamPtr = QORCompStream::Ptr;
  static constexpr uint32_t MinimumSize = 6;

  static HRESULT Stream(const ContextPtr& context, const StreamPtr& stream, const QORSGRef& ref);
  static HRESULT UnStream(const ContextPtr& context, const StreamPtr& stream, QORSGRef& ref);
};

template <>
class QOR_EXPORT QORSGSerializationSurrogateTemplate<QORUnicodeString> {
 public:
  using ContextPtr = QORCompSerializationContext::Ptr;
  using StreamPtr = QORCompStream::Ptr;
  // The length alone, as for an empty text.
  static constexpr uint32_t MinimumSize = 4;

  static HRESULT Stream(const ContextPtr& context, const StreamPtr& stream, const QORUnicodeString& text);
  static HRESULT UnStream(const ContextPtr& context, const StreamPtr& stream, QORUnicodeString& text);
};

// Null comes back as an empty buffer.
template <>
class QOR_EXPORT QORSGSerializationSurrogateTemplate<QORCompositeTPtr<QORIOBuffer>> {
 public:
  using ContextPtr = QORCompSerializationContext::Ptr;
  using StreamPtr = QORCompStream::Ptr;
  using BufferPtr = QORCompositeTPtr<QORIOBuffer>;
  static constexpr uint32_t MinimumSize = 4;

  static HRESULT Stream(const ContextPtr& context, const StreamPtr& stream, const BufferPtr& buffer);
  static HRESULT UnStream(const ContextPtr& context, const StreamPtr& stream, BufferPtr& buffer);
};

// Takes no more room than a reference, whatever the composite holds. Unlike the types above it
// needs a context as well as a stream.
template <>
class QOR_EXPORT QORSGSerializationSurrogateTemplate<QORCompositeTPtr<QORSGComposite>> {
 public:
  using ContextPtr = QORCompSerializationContext::Ptr;
  using StreamPtr = QORCompStream::Ptr;
  using CompositePtr = QORCompositeTPtr<QORSGComposite>;
  static constexpr uint32_t MinimumSize = 6;

  static HRESULT Stream(const ContextPtr& context, const StreamPtr& stream, const CompositePtr& composite);
  static HRESULT UnStream(const ContextPtr& context, const StreamPtr& stream, CompositePtr& composite);
};

// The reference may name a composite of any kind: another one than T is refused.
template <class T>
class QORSGSerializationSurrogateTemplate<QORCompositeTPtr<T>>
    : public QORSGSerializationSurrogateTemplate<QORCompositeTPtr<QORSGComposite>> {
  using Base = QORSGSerializationSurrogateTemplate<QORCompositeTPtr<QORSGComposite>>;

 public:
  // Hides the UnStream of the base, whose pointer is of the general type; Stream is inherited as
  // it is. Buffers don't come here, since their full specialization goes before this partial one.
  static HRESULT UnStream(const Base::ContextPtr& context, const Base::StreamPtr& stream,
                          QORCompositeTPtr<T>& composite) {
    Base::CompositePtr read;
    const HRESULT result = Base::UnStream(context, stream, read);
    if (FAILED(result)) return result;
    // Null has no trait to ask for: it passes and is stored as null. A refused composite leaves
    // the caller's pointer as it was.
    if (read && !read->IsTraitSupported(T::Trait().GetTraitGUID())) return E_FAIL;
    composite = static_cast<T*>(read.Get());
    return result;
  }
};

// Writes a count and then the elements without anything between them. Three 32 bit numbers take 4
// + 12 = 16 bytes.
template <class T>
class QORSGSerializationSurrogateTemplateArray {
  using Element = QORSGSerializationSurrogateTemplate<T>;

 public:
  using ContextPtr = QORCompSerializationContext::Ptr;
  using StreamPtr = QORCompStream::Ptr;
  static constexpr uint32_t MinimumSize = 4;

  static HRESULT Stream(const ContextPtr& context, const StreamPtr& stream, const std::vector<T>& values) {
    if (!stream) return E_INVALIDARG;
    HRESULT result = stream->WriteUInt32(static_cast<uint32_t>(values.size()));
    // Numbers go in one block, which gives the same bytes as one at a time but needs a single
    // call.
    if constexpr (std::is_arithmetic_v<T>) {
      if (SUCCEEDED(result))
        result = stream->WriteData(values.data(), static_cast<uint32_t>(values.size() * sizeof(T)));
    } else {
      // The count is written by now, so when an element fails, the stream is left with a started
      // array.
      for (const T& value : values) {
        if (SUCCEEDED(result)) result = Element::Stream(context, stream, value);
      }
    }
    return result;
  }
  static HRESULT UnStream(const ContextPtr& context, const StreamPtr& stream, std::vector<T>& values) {
    uint32_t count;
    if (!stream) return E_INVALIDARG;
    HRESULT result = stream->ReadUInt32(count);
    if (FAILED(result)) return result;
    // The product needs 64 bits: 1073741824 texts of at least 4 bytes make 4294967296, which would
    // be 0 in 32 bits and pass. Only after this check is the vector made.
    if (!stream->CanRead(uint64_t{count} * Element::MinimumSize)) return E_FAIL;
    std::vector<T> read(count);
    if constexpr (std::is_arithmetic_v<T>) {
      result = stream->ReadData(read.data(), count * sizeof(T));
    } else {
      for (T& value : read) {
        if (SUCCEEDED(result)) result = Element::UnStream(context, stream, value);
      }
    }
    // Replaces the former values, and only if each element could be read.
    if (SUCCEEDED(result)) values = std::move(read);
    return result;
  }
};

template <class T>
class QORSGSerializationSurrogateTemplate<std::vector<T>>
    : public QORSGSerializationSurrogateTemplateArray<T> {};

// What the map holds already stays.
template <class Key, class Value>
class QORSGSerializationSurrogateTemplateHash {
 public:
  using ContextPtr = QORCompSerializationContext::Ptr;
  using StreamPtr = QORCompStream::Ptr;
  using Map = std::map<Key, Value>;
  static constexpr uint32_t MinimumSize = 4;

  // A std::map is walked in the order of its keys, so the pairs don't depend on the order in which
  // they were inserted.
  static HRESULT Stream(const ContextPtr& context, const StreamPtr& stream, const Map& map) {
    if (!stream) return E_INVALIDARG;
    HRESULT result = stream->WriteUInt32(static_cast<uint32_t>(map.size()));
    for (const auto& [key, value] : map) {
      if (SUCCEEDED(result)) result = QORSGSerializationSurrogateTemplate<Key>::Stream(context, stream, key);
      if (SUCCEEDED(result))
        result = QORSGSerializationSurrogateTemplate<Value>::Stream(context, stream, value);
    }
    return result;
  }
  // Collects the pairs in a map of its own and joins it to the caller's at the end, so a failure
  // halfway leaves that one untouched.
  static HRESULT UnStream(const ContextPtr& context, const StreamPtr& stream, Map& map) {
    uint32_t count;
    if (!stream) return E_INVALIDARG;
    HRESULT result = stream->ReadUInt32(count);
    Map read;
    // Needs no check of the count beforehand, because memory is taken pair by pair: too large a
    // count ends at the first read that fails. The result is tested first, as the count is unset
    // if it couldn't be read.
    for (uint32_t i = 0; SUCCEEDED(result) && i < count; ++i) {
      Key key{};
      Value value{};
      result = QORSGSerializationSurrogateTemplate<Key>::UnStream(context, stream, key);
      if (SUCCEEDED(result))
        result = QORSGSerializationSurrogateTemplate<Value>::UnStream(context, stream, value);
      // If a key comes twice in the stream, emplace keeps the first value.
      if (SUCCEEDED(result)) read.emplace(std::move(key), std::move(value));
    }
    // Moves over only the keys that are still absent: if the map holds 1: a and the stream 1: b
    // and 2: c, the map ends with 1: a and 2: c.
    if (SUCCEEDED(result)) map.merge(read);
    return result;
  }
};

template <class Key, class Value>
class QORSGSerializationSurrogateTemplate<std::map<Key, Value>>
    : public QORSGSerializationSurrogateTemplateHash<Key, Value> {};
