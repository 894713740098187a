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
  unsigned GetIndexType() const { return _indexType; }
  // Vertex numbers, else float offsets.
  int IsPacked() const { return _packed; }
  // Between two patches of one surface: never drawn, never culled.
  int IsSeam() const { return _seam; }
  void SetSeam(unsigned char seam) { _seam = seam != 0; }
  int IsDynamic() const { return _dynamic; }
  void SetDynamic(unsigned char dynamic) { _dynamic = dynamic != 0; }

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
  const void* GetIndicesPointer() const { return _inline ? static_cast<const void*>(&_indices) : _indices; }
  void* GetIndicesPointer() { return _inline ? static_cast<void*>(&_indices) : _indices; }
  void FreeIndices();
  void Swap(QORViz3DEdge* other);

 private:
  uint32_t _refCount : 5 = 0;
  uint32_t _seam : 1 = 0;
  uint32_t _fromArrayPool : 1 = 0;
  uint32_t _inline : 1 = 0;
  uint32_t _indexType : 2 = 2;
  uint32_t _packed : 1 = 0;

 protected:
  uint32_t _twoFaceMode : 1 = 1;  // how edges of UV shapes keep their faces

 private:
  uint32_t _dynamic : 1 = 0;
  uint32_t _count = 0;
  void* _indices = nullptr;  // the array, or the indices themselves
};
