/*
 * Stores and returns the colour as given, without clamping its components.
 */
#include "composites/QORCompShading.h"

HRESULT QORCompShadingDefaultImpl::SetDiffuseColor(const QORMathVectorf& color) {
  _color = color;
  return S_OK;
}

HRESULT QORCompShadingDefaultImpl::GetDiffuseColor(QORMathVectorf& color) const {
  color = _color;
  return S_OK;
}
