/*
 * Looks up the buffer factory implementation registered for drawables and has it make a factory
 * for one rep, owned by the caller.
 */
#include "drawinfo/QORIBufferFactory.h"

#include "System/QORHolder.h"
#include "base/QORVizBaseCodeExtensionID.h"

QORVizBaseCodeExtensionID* QORIBufferFactory::ClassID() {
  // Made on the first call and not deleted, so the pointer stays valid until the process ends.
  static auto* const id = new QORVizBaseCodeExtensionID(nullptr, nullptr, Protocol, nullptr);
  return id;
}

std::unique_ptr<vIDrawable::BufferFactory> QORIBufferFactory::CreateFor(QORRep& rep) {
  const QORHolder<QORIBufferFactory> extension(
      static_cast<QORIBufferFactory*>(GetExt(ClassID(), vIDrawable::ClassName())));
  return std::unique_ptr<vIDrawable::BufferFactory>(extension ? extension->CreateBufferFactory(rep)
                                                              : nullptr);
}
