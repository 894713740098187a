#pragma once

#include "mesh/QORVizPrimitive.h"

class IVisSG3DFace;
class IVisSGObject;
class QORViz3DEdge;
class QORVizVertexBuffer;

// What a face holds, read in place. Counts are those of triangles, strips and fans; strips and fans lie back
// to back, one length each. Absent sections are null.
struct QORViz3DFaceView {
  enum Section { Triangles, Strips, Fans };

  const void* indices[3] = {};
  unsigned count[3] = {};
  const unsigned* lengths[3] = {};  // none for triangles
  unsigned indexType = 2;           // 0, 1, 2: 8, 16, 32 bits
  bool packed = false;              // vertex numbers, else float offsets
  const float* normal = nullptr;    // one for the whole face

  // The number of indices of a section, a triangle counting three.
  unsigned GetIndexCount(Section section) const {
    if (section == Triangles) return 3 * count[Triangles];
    unsigned sum = 0;
    for (unsigned i = 0; i < count[section]; ++i) sum += lengths[section][i];
    return sum;
  }
  unsigned GetIndexCount() const {
    return GetIndexCount(Triangles) + GetIndexCount(Strips) + GetIndexCount(Fans);
  }

  // The vertex number of an index, counted within its section.
  unsigned At(Section section, unsigned i) const { return At(indices[section], indexType, packed, i); }
  // The same for any indices that are stored so.
  static unsigned At(const void* indices, unsigned indexType, bool packed, unsigned i) {
    const unsigned stored = indexType == 0   ? static_cast<const uint8_t*>(indices)[i]
                            : indexType == 1 ? static_cast<const uint16_t*>(indices)[i]
                                             : static_cast<const uint32_t*>(indices)[i];
    return packed ? stored : stored / 3;
  }

  // Calls `f` with the three vertex numbers of each triangle, also of those in strips and fans, all turning
  // the same way.
  template <class F>
  void ForEachTriangle(F f) const {
    for (unsigned i = 0; i < 3 * count[Triangles]; i += 3) {
      f(At(Triangles, i), At(Triangles, i + 1), At(Triangles, i + 2));
    }
    for (unsigned strip = 0, start = 0; strip < count[Strips]; start += lengths[Strips][strip++]) {
      for (unsigned i = 2; i < lengths[Strips][strip]; ++i) {
        const unsigned odd = i % 2;
        f(At(Strips, start + i - 2), At(Strips, start + i - 1 + odd), At(Strips, start + i - odd));
      }
    }
    for (unsigned fan = 0, start = 0; fan < count[Fans]; start += lengths[Fans][fan++]) {
      for (unsigned i = 2; i < lengths[Fans][fan]; ++i) {
        f(At(Fans, start), At(Fans, start + i - 1), At(Fans, start + i));
      }
    }
  }
};

// Index part of a tessellated face: triangles, strips and fans over a vertex buffer, in indices as narrow as
// they may be. All that a face owns lies in one block, even its reference count; the object is a pointer to
// it.
//
// GetReadOnly may rewrite the block. What runs on several threads reads through GetView.
class QOR_EXPORT QORViz3DFace : public QORVizPrimitive {
 public:
  QORViz3DFace();
  QORViz3DFace(const QORViz3DFace& source);
  QORViz3DFace& operator=(const QORViz3DFace&) = delete;
  // Indices as float offsets. A face without a place for a vertex buffer never gets one.
  QORViz3DFace(const unsigned* triangles, unsigned triangleCount, const unsigned* strips, unsigned stripCount,
               const unsigned* stripLengths, const unsigned* fans, unsigned fanCount,
               const unsigned* fanLengths, const float* normal, unsigned char withVertexBuffer,
               const QORVizVertexBuffer* buffer);
  // Indices in the width of the type, copied as they are.
  QORViz3DFace(const void* triangles, unsigned triangleCount, const void* strips, unsigned stripCount,
               const unsigned* stripLengths, const void* fans, unsigned fanCount, const unsigned* fanLengths,
               unsigned indexType, const float* normal, unsigned char packed, unsigned char withVertexBuffer,
               const QORVizVertexBuffer* buffer);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* face);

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
  IVisSG3DFace* GetIVisSG3DFace() const;
  virtual HRESULT GetBorderEdges(unsigned& count, QORViz3DEdge**& edges);

  // False for a face without indices.
  bool GetView(QORViz3DFaceView& view) const;
  // With `unpack`, indices become float offsets, for good.
  void GetReadOnly(const void*& triangles, unsigned& triangleCount, const void*& strips, unsigned& stripCount,
                   const unsigned*& stripLengths, const void*& fans, unsigned& fanCount,
                   const unsigned*& fanLengths, unsigned& indexType, int unpack) const;
  // Brings the face to 32-bit float offsets, for good.
  void GetReadOnly(const unsigned*& triangles, unsigned& triangleCount, const unsigned*& strips,
                   unsigned& stripCount, const unsigned*& stripLengths, const unsigned*& fans,
                   unsigned& fanCount, const unsigned*& fanLengths, const float*& normal) const;
  // Replaces the content by room for another one, which the caller fills; answers the size in bytes.
  unsigned Allocate(unsigned triangleCount, void*& triangles, unsigned stripCount, unsigned stripIndexCount,
                    unsigned*& stripLengths, void*& strips, unsigned fanCount, unsigned fanIndexCount,
                    unsigned*& fanLengths, void*& fans, unsigned char withNormal, float*& normal,
                    unsigned indexType, unsigned char packed, unsigned char fromArrayPool,
                    unsigned char withVertexBuffer, QORVizVertexBuffer* buffer);

  // The number of indices, a triangle counting three.
  unsigned GetNVert() const;
  unsigned GetIndexType() const;
  int IsPacked() const;
  int HasVertexBuffer() const;
  QORVizVertexBuffer* GetVertexBuffer() const;
  void SetVertexBuffer(QORVizVertexBuffer* buffer);
  const float* GetNormalReadOnly() const;
  // Vertex numbers; 0 without indices.
  unsigned GetMaxIndex() const;
  unsigned GetMinIndex() const;
  void GetIndicesRange(unsigned& min, unsigned& max) const;
  HRESULT ConvertIndicesTo(unsigned indexType, int checkRange);
  unsigned CompressIndices();
  void Unpack();

 protected:
  friend class QOR3DFaceGP;
  friend class QOR3DFaceGPEditHelper;
  friend class VertexBufferRepForm;
  ~QORViz3DFace() override;

  void Swap(QORViz3DFace* other);
  // Makes place for a vertex buffer, see SetVertexBuffer.
  void ReserveVertexBufferSlot();

 private:
  friend class QORViz3DFaceTrianglesIterator;
  struct Layout;

  // Blocks start without references.
  static uint8_t* NewBlock(const Layout& layout);
  static uint8_t* CopyBlock(const QORViz3DFaceView& source, unsigned indexType, bool withVertexBuffer,
                            QORVizVertexBuffer* buffer);
  static bool ReadBlock(const uint8_t* block, QORViz3DFaceView& view);
  // The new block gets the reference count.
  void ReplaceBlock(uint8_t* block) const;
  void ReleaseBuffer() const;
  void EmptyGeometryBuffer();
  unsigned GetHeader() const;
  uint8_t& RefCountInData() const { return _block[3]; }

  mutable uint8_t* _block;
};
