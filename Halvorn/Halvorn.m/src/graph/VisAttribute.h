#pragma once

#include <atomic>
#include <optional>

#include "Engine/IVisSG.h"
#include "Engine/VisCore.h"
#include "System/QORHolder.h"
#include "graph/QORGraphicAttributeSet.h"

// How a primitive of a group is drawn: the fields of a graphic attribute set, how many instances there are
// and the buffer that tells them apart. What was never set can't be read. A new one has one reference.
class QOR_EXPORT VisAttribute : public VisSGAttribute {
 public:
  uint32_t AddRef() const { return ++_uiRefCounter; }
  uint32_t Release() const;

  // The instance buffer comes with a reference for the caller.
  HRESULT GetValue(_VisAttributeID id, _VisDataType type, void* value) const override;
  HRESULT SetValue(_VisAttributeID id, _VisDataType type, void* value) override;

  QORGraphicAttributeSet* GetGAS() { return &(_set ? *_set : _set.emplace()); }
  void SetGAS(const QORGraphicAttributeSet& set) { _set = set; }

 private:
  friend class PrimitiveGroupForm;

  mutable std::atomic<uint32_t> _uiRefCounter{1};
  std::optional<QORGraphicAttributeSet> _set;
  std::optional<uint32_t> _instanceCount;
  std::optional<QORHolder<VisRawBuffer>> _instanceBuffer;
};
