#pragma once

#include "Engine/VKLMath.h"
#include "drawinfo/vIDrawable.h"

// A buffer factory whose streams keep no bytes, and so need no graphics device. The batcher builds the parts
// that it merges with it, and it serves all drawables until a render engine registers its own.
class QOR_EXPORT VisREIntermediateBatchBufferFactory final : public vIDrawable::BufferFactory {
 public:
  // When it bakes, the vertices that its streams write have gone through the matrix.
  VisREIntermediateBatchBufferFactory(const VKL::vTMatrix44<double>& matrix, bool bake)
      : _bake(bake), _matrix(matrix) {}

  void AttachMemento(QORRep&, Memento*) override {}
  Memento* GetMemento() const override { return nullptr; }

  vIVertexAssembly* CreateAssembly() override;
  vIDrawInfoStream* CreateVertexBuffer(const VBDesc& description) override;
  vIDrawInfoStream* CreateNamedVertexBuffer(const VBDesc& description,
                                            const QORUnicodeString& iIdentifier) override;
  vIDrawInfoStream* CreateIndexBuffer(unsigned sizeInBytes, vIDrawInfoStream::AttributeType iFormat,
                                      VisRawBuffer* indices) override;

  void SetAssemblyVertexBuffer(vIVertexAssembly* assembly, vIDrawInfoStream* iBuffer) override;
  void SetAssemblyIndexBuffer(vIVertexAssembly* assembly, vIDrawInfoStream* iBuffer) override;
  void AddAssemblyVertexBuffer(vIVertexAssembly* assembly, vIDrawInfoStream* iBuffer) override;

 private:
  bool _bake;
  VKL::vTMatrix44<double> _matrix;
};
