/*
 * Translates a context value into an annotation value, marking the overloaded properties first and
 * then filling in the values.
 */
#include "filters/QORVisContextFilterValue.h"

#include "filters/QORVisAnnotationValue.h"

QORVisAnnotationValue QORVisContextFilterValue::CvtToAnnotationValue() const {
  using Value = QORVisAnnotationValue;
  constexpr uint32_t LowIntensityColor = 0x42665400;
  Value value;
  if (_invisible) value.OverloadProperty(Value::PropInvisibility);
  if (_notPickable) value.OverloadProperty(Value::PropNoPick);
  if (_lowIntensified || _hasColor) value.OverloadProperty(Value::PropRGB);
  if (_hasTransparency) value.OverloadProperty(Value::PropAlpha);
  // One overloaded kind marks the whole view mode, so the kinds that weren't overloaded go along
  // as displayed.
  if (IsViewModeOverload()) value.OverloadProperty(Value::PropViewMode);
  // Low intensity wins over a colour of the value's own, which is then not passed on.
  value.SetPropertyValue(Value::ValueRGB, _lowIntensified ? LowIntensityColor : _rgba);
  value.SetPropertyValue(Value::ValueAlpha, _rgba);
  value.SetPropertyValue(Value::ViewMesh, GetViewMesh());
  value.SetPropertyValue(Value::ViewEdge, GetViewEdge());
  value.SetPropertyValue(Value::ViewWithoutWires, !GetViewLine());
  value.SetPropertyValue(Value::ViewWithoutAxis, !GetViewAxis());
  value.SetPropertyValue(Value::ViewWithoutPoints, !GetViewPoint());
  return value;
}
