#pragma once

#include <memory>

#include "drawinfo/vIDrawInfoStream.h"

// A stream that is only its declaration, its size and its strategy. Buffer factories derive their streams
// from it and add what their storage needs.
class QOR_EXPORT vIDrawInfoStreamBaseAdaptor : public vIDrawInfoStream {
 public:
  vIDrawInfoStreamBaseAdaptor(unsigned sizeInBytes, unsigned attributeCount, const AttributeDesc* attributes);

  void AddRefStream() override { ++_references; }
  void ReleaseStream() override;

  const Declaration& GetDeclaration() const { return *_declaration; }
  unsigned GetSizeInBytes() const { return _size; }
  void GetLayout(LayoutVisitor& visitor) const override;
  // 0 where the elements have no size.
  unsigned GetCount() const override;

  vIDrawInfoDataStrategy* GetDataStrategy() const override { return _strategy.get(); }
  void SetDataStrategy(vIDrawInfoDataStrategy* strategy) override;
  bool CopyBufferData(void* destination, size_t start, size_t size, unsigned baseVertex,
                      const VBDesc* layout) override;

  const void* GetIndexStream() const override { return nullptr; }
  const void* GetVertexStream() const override { return nullptr; }
  bool ResetStream() override { return false; }
  bool PreserveGeometry() override { return true; }
  void UnloadInfoStreamFromGPU() override {}

 private:
  std::unique_ptr<vIDrawInfoDataStrategy> _strategy;
  std::shared_ptr<const Declaration> _declaration;  // of all streams with this layout
  unsigned _size;
  std::atomic<uint32_t> _references{0};
};
