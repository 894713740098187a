#pragma once

#include "mesh/QORVizPrimitive.h"

class IVisSG3DPolyline;
class IVisSGObject;
class QORViz3DFace;
class QORVizVertexBuffer;
struct QORUVCompressedTangent;

// Index part of a tessellated edge, over the vertex buffer of the faces it bounds. Very short lists lie in
// the object itself.
class QOR_EXPORT QORViz3DEdge : public QORVizPrimitive {
 public:
  // How far beside a clipping box edges and lines still count as being in it.
  static constexpr float BoxTolerance = 0.01f;

  QORViz3DEdge();
  // Neither seam nor dynamic.
  QORViz3DEdge(const QORViz3DEdge& source);
  QORViz3DEdge& operator=(const QORViz3DEdge&) = delete;
  // Indices in the width of the type. Without a copy the caller's array, from malloc, is taken over.
  QORViz3DEdge(const void* indices, unsigned count, unsigned indexType, unsigned char packed, unsigned copy,
               unsigned char allowInline, unsigned char fromArrayPool);
  // 32-bit float offsets, stored in the width of the type.
  QORViz3DEdge(const unsigned* indices, unsigned count, unsigned indexType, unsigned copy);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* edge);

  const QORVizMetaClass& MetaClass() const override;
  const char* VizIsA() const override;
  QORVizPrimitive* Duplicate() override;
  using QORVizPrimitive::Draw;
  void Draw(QORRender& render) override;
  int DetailCulling(QORRender* render) override;
  void Stream(QORStreamer& streamer, int withId) override;
  void UnStream(QORStreamer& streamer) override;
  void Empty() override;
  unsigned char GetStreamId() const override;
  unsigned AddRef() override;
  unsigned Release() override;
  unsigned GetRefCount() override;
  unsigned GetSizeInBytes(int mode) override;
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  virtual IVisSGObject* GetInterface() const;
  IVisSG3DPolyline* GetIVisSG3DPolyline() const;

  // With `unpack`, indices become float offsets, for good.
  void GetReadOnly(const void*& indices, unsigned& count, unsigned& indexType, int unpack) const;
  unsigned GetSize() const { return _count; }
  // 0, 1, 2: 8, 16, 32 bits.
  unsigned GetIndexType() const { return _state.indexType; }
  // Vertex numbers, else float offsets.
  int IsPacked() const { return _state.packed; }
  // Between two patches of one surface: never drawn, never culled.
  int IsSeam() const { return _state.seam; }
  void SetSeam(unsigned char seam) { _state.seam = seam != 0; }
  int IsDynamic() const { return _state.dynamic; }
  void SetDynamic(unsigned char dynamic) { _state.dynamic = dynamic != 0; }

  // Room for new indices, which the caller fills; Empty comes first. Answers the bytes allocated.
  virtual unsigned Allocate(unsigned count, void*& indices, void*& extra, unsigned indexType,
                            unsigned char packed);
  virtual unsigned Allocate(unsigned count, void*& indices, unsigned indexType, unsigned char packed);
  virtual HRESULT ComputeTangents(QORUVCompressedTangent*& tangents, unsigned short*& indices,
                                  unsigned& count);
  virtual HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& dimension,
                                  QORVizVertexBuffer* buffer, int option, QORViz3DFace* face);
  virtual HRESULT ConvertIndicesTo(unsigned indexType, int checkRange);
  virtual QORVizVertexBuffer* GetVertexBuffer() const;
  virtual void Unpack();
  virtual HRESULT GetAdjacentFaces(QORViz3DFace*& face1, QORViz3DFace*& face2);
  virtual HRESULT ChangeIndices(const void* indices, unsigned count, unsigned indexType);
  unsigned CompressIndices();

 protected:
  friend class QOR3DEdgeGPEditHelper;
  friend class QORViz3DEdgeIndicesIterator;
  ~QORViz3DEdge() override;

  // As stored.
  virtual unsigned GetMaxIndex() const;
  const void* GetIndicesPointer() const { return _state.isInline ? &_indices : _indices.array; }
  void* GetIndicesPointer() { return _state.isInline ? &_indices : _indices.array; }
  void FreeIndices();
  // Everything but the references.
  void Swap(QORViz3DEdge* other);

  struct State {
    uint8_t references = 1;
    uint32_t seam : 1 = 0;
    uint32_t dynamic : 1 = 0;
    uint32_t packed : 1 = 0;
    uint32_t indexType : 2 = 2;
    uint32_t isInline : 1 = 0;
    uint32_t twoFaceMode : 1 = 1;  // how edges of UV shapes keep their faces
  };
  State _state;

 private:
  // The array, or a few indices themselves.
  union Indices {
    void* array = nullptr;
    uint8_t bytes[4];
    uint16_t shorts[2];
  };

  // For constructors; the source is copied or taken over.
  void TakeIndices(const void* source, unsigned sourceType, unsigned count, unsigned indexType, bool copy,
                   bool allowInline);
  // Copies the source, if any, into new room, then lets go of the old one.
  void SetIndices(const void* source, unsigned sourceType, unsigned count, unsigned indexType);

  uint32_t _count = 0;
  Indices _indices;
};
