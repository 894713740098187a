/*
 * Defines the virtual destructors of the helper classes and the default answer on component types:
 * positions of any item, normals of triangles only.
 */
#include "Engine/IVisSG.h"

VisSGPrimitiveItem::~VisSGPrimitiveItem() = default;
VisSGAttribute::~VisSGAttribute() = default;
VisSGPrimitiveDescription::~VisSGPrimitiveDescription() = default;

HRESULT VisSGPrimitiveItem::GetVisDataTypeComponent(_VisVertexComponent component, _VisDataType& type) {
  // On failure the caller's type stays as it was.
  const bool carried =
      component == VisVertexComponent_Position ||
      (component == VisVertexComponent_Normal && (GetConnectivityType() & VisDrawTypeMask_Triangles));
  if (!carried) return E_FAIL;
  type = VisDataType_Floatx3;
  return S_OK;
}
