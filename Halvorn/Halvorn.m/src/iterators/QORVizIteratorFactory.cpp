/*
 * Finds the extension that makes iterators for a rep or a primitive, and leads from that extension
 * back to the object it serves. The lookup goes by the protocol's identifier; CreateIterator can
 * then reach its object through the protected getter.
 */
#include "iterators/QORVizIteratorFactory.h"

#include "base/QORVizBaseCodeExtensionID.h"
#include "graph/QORRep.h"
#include "primitives/QORGraphicPrimitive.h"

QORImplementClass(QORVizSceneGraphIteratorFactory, QORVizBaseCodeExtension);
QORImplementClass(QORVizPrimitiveIteratorFactory, QORVizBaseCodeExtension);

QORVizBaseCodeExtensionID* QORVizSceneGraphIteratorFactory::GetProtocolID() {
  // Made at the first call and never deleted, so it stays valid even while other statics are
  // destroyed at exit.
  static auto* const id = new QORVizBaseCodeExtensionID(nullptr, nullptr, Protocol, nullptr);
  return id;
}

QORVizSceneGraphIteratorFactory* QORVizSceneGraphIteratorFactory::For(QORRep& rep) {
  return static_cast<QORVizSceneGraphIteratorFactory*>(GetExtOften(GetProtocolID(), rep));
}

QORRep* QORVizSceneGraphIteratorFactory::GetRep() const {
  // The casts check nothing, so this protocol must be implemented for classes of reps only.
  return static_cast<QORRep*>(static_cast<QORBaseUnknown*>(GetImpl()));
}

QORVizBaseCodeExtensionID* QORVizPrimitiveIteratorFactory::GetProtocolID() {
  static auto* const id = new QORVizBaseCodeExtensionID(nullptr, nullptr, Protocol, nullptr);
  return id;
}

QORVizPrimitiveIteratorFactory* QORVizPrimitiveIteratorFactory::For(QORGraphicPrimitive& gp) {
  return static_cast<QORVizPrimitiveIteratorFactory*>(GetExtOften(GetProtocolID(), gp));
}

QORGraphicPrimitive* QORVizPrimitiveIteratorFactory::GetPrimitive() const {
  return static_cast<QORGraphicPrimitive*>(static_cast<QORBaseUnknown*>(GetImpl()));
}
