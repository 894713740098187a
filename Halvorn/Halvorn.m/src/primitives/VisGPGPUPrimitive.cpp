#include "primitives/VisGPGPUPrimitive.h"

#include "System/QORCheck.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "render/QORRender.h"

void VisGPGPUPrimitive::Draw(QORRender& render) {
  render.DrawVisGPGPUPrimitive(*this);
  render.DrawVisPrimitive(*this);
}

void VisGPGPUPrimitive::AddToGPGPU(QORRender& render) {
  render.DrawVisGPGPUPrimitive(*this);
}

HRESULT VisGPGPUPrimitive::Compute() {
  HRESULT result = E_FAIL;
  if (_isComputable) HalvornToVisuFConnectTool::Compute(this, result);
  return result;
}

HRESULT VisGPGPUPrimitive::SetVBOID(const unsigned& iVboID, const _VisVertexComponent& component,
                                    const unsigned& value) {
  if (!QORCheckTrue(iVboID != 0, "ID cannot be 0")) return E_FAIL;
  _vertexBuffers.push_back({iVboID, component, value});
  return S_OK;
}

HRESULT VisGPGPUPrimitive::SetIBOID(const unsigned& iIboID) {
  if (!QORCheckTrue(iIboID != 0, "ID cannot be 0")) return E_FAIL;
  _indexBuffers.push_back(iIboID);
  return S_OK;
}
