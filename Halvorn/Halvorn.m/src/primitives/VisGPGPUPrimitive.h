#pragma once

#include <vector>

#include "Engine/VisSGTypes.h"
#include "primitives/VisPrimitive.h"

// A primitive whose geometry a program on the graphics device computes; the host runs that program. A draw
// render tells the primitive once in which buffers of the device its data lie.
class QOR_EXPORT VisGPGPUPrimitive : public VisPrimitive {
 public:
  struct VertexBufferRecord {
    unsigned id;
    _VisVertexComponent component;
    unsigned value;
  };

  // The first computes and draws, the second only computes.
  void Draw(QORRender& render) override;
  virtual void AddToGPGPU(QORRender& render);

  void EnableComputation(bool on) { _isComputable = on; }
  bool IsComputable() const { return _isComputable; }
  // E_FAIL unless it is enabled and the host succeeds.
  HRESULT Compute();

  // No buffer has the identifier 0.
  HRESULT SetVBOID(const unsigned& iVboID, const _VisVertexComponent& component, const unsigned& value);
  HRESULT SetIBOID(const unsigned& iIboID);
  const std::vector<VertexBufferRecord>& GetVBOIDs() const { return _vertexBuffers; }
  const std::vector<unsigned>& GetIBOIDs() const { return _indexBuffers; }
  void SetInteropInitalized() { _isInteropInitialized = true; }
  bool IsInteropInitialized() const { return _isInteropInitialized; }

 private:
  bool _isComputable = false;
  bool _isInteropInitialized = false;
  std::vector<VertexBufferRecord> _vertexBuffers;
  std::vector<unsigned> _indexBuffers;
};
