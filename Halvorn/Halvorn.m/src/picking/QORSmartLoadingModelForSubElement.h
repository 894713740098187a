#pragma once

#include "picking/QORModelForSubElement.h"

class QOR3DViewpoint;

// Names an element of a rep that is not all loaded. When it is first asked for its primitive, the rep loads,
// and the element is picked again, as the user saw it: the full rep may number it otherwise.
class QOR_EXPORT QORSmartLoadingModelForSubElement : public QORLightModelForSubElement {
  QORDeclareClass;

  // The look through which the element was picked, which is copied; null changes nothing. The model drops it
  // once the element is found.
  void Set3DViewpoint(QOR3DViewpoint* viewpoint);
  QOR3DViewpoint* Get3DViewpoint() const { return _viewpoint; }
  void SetSupportWidthAndHeight(float width, float height) { _width = width, _height = height; }
  void SetMMInSupportUnit(float pixels) { _mmInSupportUnit = pixels; }
  void SetPickingWindowSize(int pixels) { _windowSize = pixels; }

  QORGraphicPrimitive* GetGraphicalObject() override;

 private:
  void PickAgain(QORRep& rep);

  QORHandler<QOR3DViewpoint> _viewpoint;
  float _width = 0;
  float _height = 0;
  float _mmInSupportUnit = 0;
  int _windowSize = 0;
};
