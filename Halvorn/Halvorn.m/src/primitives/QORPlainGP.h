#pragma once

#include <type_traits>

#include "primitives/QORDynamicGP.h"

class IVisSG2DPrimitive;
class IVisSG3DPrimitive;

// Base of primitives whose scene-graph interface has no operations of its own and only tells 2D from 3D. It
// has no meta-class: a derived class names the base behind it.
template <class Base, class Interface>
class QOR_EXPORT QORPlainGP : public Base {
 public:
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* gp);

  const QORVizMetaClass& MetaClass() const override;
  IVisSG2DPrimitive* GetIVisSG2DPrimitive() const requires std::is_same_v<Interface, IVisSG2DPrimitive>;
  IVisSG3DPrimitive* GetIVisSG3DPrimitive() const requires std::is_same_v<Interface, IVisSG3DPrimitive>;

 protected:
  QORPlainGP() = default;
  QORPlainGP(const QORPlainGP&) = default;
  ~QORPlainGP() override = default;
};

using QOR2DPlainGP = QORPlainGP<QORGraphicPrimitive, IVisSG2DPrimitive>;
using QOR2DDynamicGP = QORPlainGP<QORDynamicGP, IVisSG2DPrimitive>;
using QOR3DDynamicGP = QORPlainGP<QORDynamicGP, IVisSG3DPrimitive>;
extern template class QOR_EXPORT QORPlainGP<QORGraphicPrimitive, IVisSG2DPrimitive>;
extern template class QOR_EXPORT QORPlainGP<QORDynamicGP, IVisSG2DPrimitive>;
extern template class QOR_EXPORT QORPlainGP<QORDynamicGP, IVisSG3DPrimitive>;
