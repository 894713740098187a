#pragma once

#include "composites/QORSGComposite.h"

class QORCompSerializationContext;
class QORCompStream;
class QORUnicodeString;

// Composites as files of their own, and the parts that they inherit.
class QOR_EXPORT QORCompSerializationSurrogateHelper {
 public:
  using CompositePtr = QORCompositeTPtr<QORSGComposite>;
  using StreamPtr = QORCompositeTPtr<QORCompStream>;
  using ContextPtr = QORCompositeTWeakPtr<QORCompSerializationContext>;

  // With all that the composite refers to. The URI is one for the IO manager of context 0.
  static HRESULT DumpCompositeToFile(const CompositePtr& composite, const QORUnicodeString& uri);
  // Null when that fails.
  static CompositePtr RecoverCompositeFromFile(const QORUnicodeString& uri);

  // For surrogates: what the composite holds as one of the kind that follows the given one among its traits.
  static HRESULT StreamCompInheritance(const QORTraitRawInfo& kind, ContextPtr context,
                                       const StreamPtr& stream, const CompositePtr& composite);
  static HRESULT UnStreamCompInheritance(const QORTraitRawInfo& kind, ContextPtr context,
                                         const StreamPtr& stream, CompositePtr& composite);
};
