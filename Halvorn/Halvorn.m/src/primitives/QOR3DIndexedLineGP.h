#pragma once

#include "primitives/QORGraphicPrimitive.h"

class IVisSG3DPolyline;

// Polyline that picks its points by index, so that several lines share one array. Streams as an ordinary
// line.
class QOR_EXPORT QOR3DIndexedLineGP : public QORGraphicPrimitive {
  QORDeclareClass;

  QOR3DIndexedLineGP() = default;
  QOR3DIndexedLineGP(const QOR3DIndexedLineGP&) = delete;
  // Packed indices count vertices, others floats. With allocation mode 0 the vertices stay the caller's.
  QOR3DIndexedLineGP(const float* vertices, unsigned vertexCount, unsigned indexCount,
                     const unsigned* indices, unsigned char packed, int lineType, int allocMode);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* gp);

  using QORGraphicPrimitive::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG3DPolyline* GetIVisSG3DPolyline() const;
  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

  void GetVertices(float*& vertices, unsigned& count) const;
  // The width is 2 for 32 bits.
  void GetIndices(void*& indices, unsigned& count, unsigned char& packed, unsigned& width) const;
  // 1 open, 2 closed.
  int GetLineType() const { return _lineType; }
  int IsPacked() const { return _packed; }

  // Where a render keeps its copies of vertices and indices: nowhere, here.
  virtual void SetStorageIDVBO(unsigned id);
  virtual unsigned GetStorageIDVBO() const;
  virtual void SetStorageIDIBO(unsigned id);
  virtual unsigned GetStorageIDIBO() const;
  virtual int StorageIDVBOisValid() const;
  virtual int StorageIDIBOisValid() const;

 protected:
  ~QOR3DIndexedLineGP() override;

  float* _vertices = nullptr;
  unsigned* _indices = nullptr;
  uint32_t _vertexCount : 30 = 0;
  uint32_t _indexCount : 29 = 0;
  uint32_t _lineType : 2 = 0;
  uint32_t _allocMode : 2 = 0;
  uint32_t _packed : 1 = 0;
};

// The form whose arrays can go once the line lives on the GPU. It does not stream itself; files take it as
// an ordinary line while it has them.
class QOR_EXPORT QOR3DIndexedLineGPVBO : public QOR3DIndexedLineGP {
  QORDeclareClass;

  QOR3DIndexedLineGPVBO(const float* vertices, unsigned vertexCount, unsigned indexCount,
                        const unsigned* indices, unsigned char packed, int lineType, int allocMode);

  void Stream(QORStreamer& streamer, int writeTag) override;
  void SetStorageIDVBO(unsigned id) override;
  unsigned GetStorageIDVBO() const override;
  void SetStorageIDIBO(unsigned id) override;
  unsigned GetStorageIDIBO() const override;
  void EmptyIndices();
  void EmptyVertices();
  bool HasArrays() const;

 protected:
  ~QOR3DIndexedLineGPVBO() override;

 private:
  uint32_t _indexStorage = 0;  // bit 31: the array was dropped
  uint32_t _vertexStorage = 0;
};
