/*
 * Defines the members of the class template and instantiates it for three pairs of base and
 * interface. The interface decides how much memory is allocated, which meta-class is named and
 * which getter exists.
 */
#include "primitives/QORPlainGP.h"

#include "adapters/VisSGAdapter.h"
#include "base/QORVizMetaClass.h"

template <class Base, class Interface>
void* QORPlainGP<Base, Interface>::operator new(size_t size) noexcept {
  // Being noexcept, this may return null, and a new-expression then yields null without running
  // the constructor.
  return VisSGAllocate<VisSGPrimitiveAdapter<Interface, QORGraphicPrimitive>>(size);
}

template <class Base, class Interface>
void QORPlainGP<Base, Interface>::operator delete(void* gp) {
  VisSGFree(gp);
}

template <class Base, class Interface>
const QORVizMetaClass& QORPlainGP<Base, Interface>::MetaClass() const {
  if constexpr (std::is_same_v<Interface, IVisSG2DPrimitive>) return QORVizMeta2DPrimitive;
  return Base::MetaClass();
}

template <class Base, class Interface>
IVisSG2DPrimitive* QORPlainGP<Base, Interface>::GetIVisSG2DPrimitive()
    const requires std::is_same_v<Interface, IVisSG2DPrimitive> {
  return static_cast<Interface*>(this->GetInterface());
}

template <class Base, class Interface>
IVisSG3DPrimitive* QORPlainGP<Base, Interface>::GetIVisSG3DPrimitive()
    const requires std::is_same_v<Interface, IVisSG3DPrimitive> {
  return static_cast<Interface*>(this->GetInterface());
}

// The bodies above are visible only here, so another pair needs a line here as well as in the
// header.
template class QORPlainGP<QORGraphicPrimitive, IVisSG2DPrimitive>;
template class QORPlainGP<QORDynamicGP, IVisSG2DPrimitive>;
template class QORPlainGP<QORDynamicGP, IVisSG3DPrimitive>;
