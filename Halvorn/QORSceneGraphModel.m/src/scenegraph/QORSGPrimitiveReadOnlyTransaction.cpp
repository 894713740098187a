/*
 * Forwards each request about the current primitive to the implementation object that it owns.
 * Moving to a sibling is attaching to the position one higher or lower; a failed attach leaves the
 * cursor in place.
 */
#include "scenegraph/QORSGPrimitiveReadOnlyTransaction.h"

#include "primitives/QOR3DEdgeGP.h"
#include "scenegraph/QORSGPrimitiveReadOnlyTransactionImpl.h"

using Transaction = QORSGPrimitiveReadOnlyTransaction;

Transaction::QORSGPrimitiveReadOnlyTransaction(std::unique_ptr<QORSGPrimitiveReadOnlyTransactionImpl> impl)
    : _impl(std::move(impl)) {}

Transaction::~QORSGPrimitiveReadOnlyTransaction() = default;

QORGraphicPrimitive* Transaction::GetCurrentPrimitive() const {
  return _impl->GetCurrentPrimitive();
}

VisPrimitive* Transaction::GetCurrentVisPrimitive() const {
  return _impl->GetCurrentVisPrimitive();
}

HRESULT Transaction::MoveToNextSibling() {
  // Widened to 64 bits before adding, so that 2147483647 + 1 doesn't overflow but reaches Attach,
  // which refuses it.
  return _impl->Attach(int64_t{_impl->GetPrimitiveIndex()} + 1);
}

HRESULT Transaction::MoveToPrevSibling() {
  // From position 0 this asks for -1, which Attach refuses.
  return _impl->Attach(_impl->GetPrimitiveIndex() - 1);
}

HRESULT Transaction::GetPrimitiveID(QORUnicodeString& id) const {
  return _impl->GetPrimitiveID(id);
}

unsigned Transaction::GetBufferSize(QORSGPrimitiveBufferType type) const {
  return _impl->GetBufferSize(type);
}

HRESULT Transaction::FillBuffer(void* buffer, unsigned size, QORSGPrimitiveBufferType type) const {
  return _impl->FillBuffer(buffer, size, type);
}

bool Transaction::IsASeamPrimitive() const {
  // The class test must come first, as it guards the cast and also rules out null.
  return IsCurrentAQOR3DEdgeGP() && static_cast<QOR3DEdgeGP*>(GetCurrentPrimitive())->IsSeam();
}

bool Transaction::IsCurrentA(const char* className) const {
  return GetCurrentPrimitive() && GetCurrentPrimitive()->GetMetaObject()->IsAKindOf(className);
}
