#pragma once

#include <atomic>
#include <memory>
#include <optional>

#include "Engine/IVisSG.h"
#include "Engine/VisCore.h"
#include "System/QORHolder.h"
#include "graph/QORGraphicAttributeSet.h"

class QOR4x4Matrix;

// How a primitive of a group, or all that lies below a node group, is drawn: the fields of a graphic
// attribute set, and the values from VisAttributeID_TextureMatrix on. What was never set can't be read, and a
// value that is refused changes nothing. A new one has one reference.
class QOR_EXPORT VisAttribute : public VisSGAttribute {
 public:
  VisAttribute();
  ~VisAttribute() override;
  uint32_t AddRef() const { return ++_uiRefCounter; }
  uint32_t Release() const;
  // One that all share, with a reference for the caller. It is only read.
  static VisAttribute* GetDefault();

  // The instance buffer comes with a reference for the caller. The point size is four bytes, which are read
  // as they were written.
  HRESULT GetValue(_VisAttributeID id, _VisDataType type, void* value) const override;
  HRESULT SetValue(_VisAttributeID id, _VisDataType type, void* value) override;

  QORGraphicAttributeSet* GetGAS() { return &(_set ? *_set : _set.emplace()); }
  void SetGAS(const QORGraphicAttributeSet& set) { _set = set; }
  // Null unless it was set.
  QOR4x4Matrix* GetTextureMatrix() const { return _textureMatrix.get(); }

 private:
  friend class PrimitiveGroupForm;

  // Null for an identifier whose value is no such word.
  std::optional<uint32_t>* FindWord(_VisAttributeID id);

  mutable std::atomic<uint32_t> _uiRefCounter{1};
  std::optional<QORGraphicAttributeSet> _set;
  std::optional<uint32_t> _renderingMode, _pointType, _pointSize, _instanceCount;
  std::optional<float> _fixedSize;
  QORHolder<QOR4x4Matrix> _textureMatrix;
  std::optional<QORHolder<VisRawBuffer>> _instanceBuffer;
};
