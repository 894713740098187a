/*
 * Answers the queries of the graphic properties iterators from a copy of an attribute set. One
 * template supplies GetColor for whichever interface it derives from, and the curve and point
 * classes add line and symbol values to it. The creation functions at the end choose the class,
 * and the caller receives a new object.
 */
#include "iterators/AttributeIterators.h"

#include "graph/QORGraphicAttributeSet.h"
#include "support/QORColorMap.h"

namespace {

const QORColorMap& GetColorMap() {
  // Made on first use and never deleted, so it remains usable by iterators that are still alive
  // while the process ends.
  static const QORColorMap* const map = new QORColorMap;
  return *map;
}

template <class Interface>
class AttributeIterator : public Interface {
 public:
  explicit AttributeIterator(const QORGraphicAttributeSet& attributes) : _attributes(attributes) {}

  HRESULT GetColor(unsigned char& red, unsigned char& green, unsigned char& blue,
                   unsigned char& alpha) override {
    constexpr int Opaque = 255, Transparent = 176;
    int r = _attributes.GetRed(), g = _attributes.GetGreen(), b = _attributes.GetBlue(),
        a = _attributes.GetAlpha();
    // A color other than RGBAColor is an index into the map, which gives no alpha. Its alpha
    // therefore depends on the transparent mode alone: 176, about 69 percent, or 255.
    if (_attributes.GetColor() != QORGraphicAttributeSet::RGBAColor) {
      GetColorMap().GetColor(_attributes.GetColor(), &r, &g, &b);
      a = _attributes.GetTransparentMode() ? Transparent : Opaque;
    }
    // Each component is narrowed to its low eight bits, so it has to lie between 0 and 255; 256
    // would come out as 0.
    red = r, green = g, blue = b, alpha = a;
    return S_OK;
  }

 protected:
  // A copy, because callers may pass a local set that ends before the iterator does.
  const QORGraphicAttributeSet _attributes;
};

using QORVizAttributeGraphicPropertiesIterator = AttributeIterator<QORVizGraphicPropertiesIterator>;
using QORVizAttributeSurfaceGraphicPropertiesIterator =
    AttributeIterator<QORVizSurfaceGraphicPropertiesIterator>;

class QORVizAttributeCurveGraphicPropertiesIterator final
    : public AttributeIterator<QORVizCurveGraphicPropertiesIterator> {
 public:
  using AttributeIterator::AttributeIterator;

  HRESULT GetThickness(unsigned& thickness) override {
    thickness = _attributes.GetThickness();
    return S_OK;
  }
  HRESULT GetLineType(QORVizLineType& type) override {
    type = static_cast<QORVizLineType>(_attributes.GetLineType());
    return S_OK;
  }
};

class QORVizAttributePointGraphicPropertiesIterator final
    : public AttributeIterator<QORVizPointGraphicPropertiesIterator> {
 public:
  // The symbol is passed beside the set and is handed back by GetPointType as it came, without a
  // range check.
  QORVizAttributePointGraphicPropertiesIterator(const QORGraphicAttributeSet& attributes, int symbol)
      : AttributeIterator(attributes), _symbol(symbol) {}

  HRESULT GetPointType(QORVizPointType& type) override {
    type = static_cast<QORVizPointType>(_symbol);
    return S_OK;
  }

 private:
  const int _symbol;
};

}  // namespace

QORVizGraphicPropertiesIterator* CreatePlainProperties(const QORGraphicAttributeSet& attributes) {
  return new QORVizAttributeGraphicPropertiesIterator(attributes);
}
QORVizGraphicPropertiesIterator* CreateSurfaceProperties(const QORGraphicAttributeSet& attributes) {
  return new QORVizAttributeSurfaceGraphicPropertiesIterator(attributes);
}
QORVizGraphicPropertiesIterator* CreateCurveProperties(const QORGraphicAttributeSet& attributes) {
  return new QORVizAttributeCurveGraphicPropertiesIterator(attributes);
}
QORVizGraphicPropertiesIterator* CreatePointProperties(const QORGraphicAttributeSet& attributes, int symbol) {
  return new QORVizAttributePointGraphicPropertiesIterator(attributes, symbol);
}
