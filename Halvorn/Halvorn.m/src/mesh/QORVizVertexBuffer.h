#pragma once

#include <atomic>
#include <cstddef>

#include "System/QORSysTypes.h"

class QORBaseUnknown;
class QORMappingOperator;
class QORStreamer;
class QORUnicodeString;
class QORVisTextureCoordinateSet;
class QORViz3DFace;
class l_QORVizVertexBufferEditHelper;
enum class QORHostTextures : int;

// The arrays that faces and edges index into: positions, normals, texture coordinates and tangents, 3 floats
// a vertex (2 for UV). Many primitives may share one buffer: each holder counts a reference, and a share as
// long as it wants the buffer not to be edited in place. Changes go through QORVizVertexBufferEditHelper.
class QOR_EXPORT QORVizVertexBuffer {
 public:
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* buffer);

  virtual ~QORVizVertexBuffer();
  virtual unsigned AddRef() = 0;
  virtual unsigned Release() = 0;
  virtual unsigned GetRefCount() const = 0;

  // A buffer may come in parts: the header, then runs of vertices and normals at the offsets, which move on.
  virtual void PartUnStreamHeader(QORStreamer& streamer);
  virtual void PartUnStream(QORStreamer& streamer, unsigned& vertexOffset, unsigned& normalOffset,
                            unsigned vertexCount, unsigned normalCount);
  void PartStreamHeader(QORStreamer& streamer);
  void PartStream(QORStreamer& streamer, unsigned first, unsigned last);
  void Stream(QORStreamer& streamer);
  void UnStream(QORStreamer& streamer);
  static void ReadNumberOfVerticesToUnstream(QORStreamer& streamer, unsigned& vertexCount,
                                             unsigned& normalCount);
  static void WriteNumberOfVerticesToUnstream(QORStreamer& streamer, unsigned vertexCount,
                                              unsigned normalCount);

  // Positions as steps of 16 bits within a box, in a new array to be freed, and back.
  static unsigned short* QuantizeVertices16(const float* positions, int count, const float min[3],
                                            const float max[3]);
  static void DequantizeVertices16(const unsigned short* steps, int count, const float min[3],
                                   const float max[3], float* positions);

  virtual unsigned GetNumberOfVertices() const = 0;
  virtual unsigned GetNumberOfNormals() const = 0;
  virtual unsigned GetTotalNumberOfVertices() const;
  virtual void SetTotalNumberOfVertices(unsigned count);
  virtual HRESULT SetComponentsInFile(unsigned vertexCount, unsigned normalCount, int textures,
                                      int textureDimension, int uv, int tangents);
  virtual int TCsHaveBeenUpdated() const;
  virtual void SetTCsHaveBeenUpdated(int updated);
  virtual unsigned GetNumberOfTextures() const = 0;
  // Components for each vertex, unlike the counts around it.
  virtual unsigned GetNumberOfTextureCoordinates() const = 0;
  virtual unsigned GetNumberOfUV() const = 0;
  virtual unsigned GetNumberOfTangents() const = 0;
  virtual unsigned GetNumberOfBinormals() const = 0;
  virtual unsigned GetNumberOfBarTangents() const;
  virtual const float* GetVerticesReadOnly() const = 0;
  virtual const float* GetNormalsReadOnly() const = 0;
  virtual const float* GetTexturesReadOnly() const = 0;
  virtual const float* GetUVReadOnly() const = 0;
  virtual const float* GetTangentsReadOnly() const = 0;
  virtual const float* GetBinormalsReadOnly() const = 0;
  virtual const float* GetBarTangent1ReadOnly() const;
  virtual const float* GetBarTangent2ReadOnly() const;
  virtual int HasVertices() const = 0;
  virtual int HasNormals() const = 0;
  virtual int HasTextures() const = 0;
  virtual int HasUV() const = 0;
  virtual int HasTangents() const = 0;
  virtual int HasBinormals() const = 0;
  virtual int HasBarTangents() const;
  virtual int HasExtraTCsets() const = 0;
  virtual int HasTexturesInFile() const;
  virtual int HasTangentBinormalsInFile() const;
  virtual unsigned GetNumberOfTextureCoordinatesInFile() const;
  virtual int HasUVInFile() const;

  // A given normal stands for all vertices.
  virtual HRESULT ComputeTextures(const QORMappingOperator& mapping, const QORUnicodeString& set,
                                  QORBaseUnknown* context, const float* normal);
  virtual HRESULT ComputeTextures(const QORMappingOperator& mapping, QORBaseUnknown* context,
                                  const float* normal);
  // False when no coordinates have changed.
  virtual bool HandleHostTextures(QORHostTextures step);
  // Those that are set aside, maybe empty; null while they lie in their place.
  virtual const QORVisTextureCoordinateSet* GetHostTextures() const { return nullptr; }
  // The one in whose place a frame computed this set, if it had coordinates, or else this one.
  virtual const QORVisTextureCoordinateSet& GetHostSet(const QORVisTextureCoordinateSet& shown) const {
    return shown;
  }
  virtual HRESULT ComputeTangentBinormal(QORViz3DFace* face);
  // Drops the arrays when the GPU keeps all there is to know; `released` tells.
  virtual void EmptyVBO(unsigned& released) = 0;
  // 3 the object, 0 its arrays, other modes both.
  virtual unsigned GetSizeInBytes(int mode) const;
  virtual unsigned GetNumberOfUnstreamedVertices() const;
  virtual unsigned GetNumberOfUnstreamedNormals() const;
  virtual unsigned GetNumberOfExtraTextureCoordinateSets() const = 0;
  virtual const QORVisTextureCoordinateSet* GetExtraTextureCoordinateSetConst(unsigned index) const = 0;
  virtual const QORVisTextureCoordinateSet* GetTextureCoordinateSetConst(
      const QORUnicodeString& set) const = 0;

  virtual void SetRequestUpdateVBO(unsigned char request);
  virtual unsigned char GetRequestUpdateVBO() const;
  unsigned GetStorageID() const { return _storage & ~EmptyFlag; }
  void SetStorageID(unsigned id) { _storage = (_storage & EmptyFlag) | (id & ~EmptyFlag); }
  int StorageIDisValid() const { return GetStorageID() != 0 && GetStorageID() != NoStorage; }
  int GetIsEmpty() const { return (_storage & EmptyFlag) != 0; }
  unsigned GetShareCount() const { return _share.load(std::memory_order_relaxed) & (UpdateRequested - 1); }
  void IncreaseShareCount() { _share.fetch_add(1, std::memory_order_relaxed); }
  void DecreaseShareCount() { _share.fetch_sub(1, std::memory_order_relaxed); }
  int IsInEdition() const { return (_share.load(std::memory_order_relaxed) & InEdition) != 0; }

 protected:
  friend class QORVizVertexBufferEditHelper;
  friend class l_QORVizVertexBufferEditHelper;
  static constexpr uint32_t NoStorage = 0x7FFFFFFF;
  static constexpr uint32_t EmptyFlag = 1u << 31;
  static constexpr uint32_t UpdateRequested = 1u << 30;
  static constexpr uint32_t InEdition = 1u << 31;

  QORVizVertexBuffer() = default;
  // Neither storage nor shares are copied.
  QORVizVertexBuffer(const QORVizVertexBuffer&) {}
  QORVizVertexBuffer& operator=(const QORVizVertexBuffer&) {
    _share = 0;
    return *this;
  }

  virtual HRESULT Allocate(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension,
                           int uv, int tangents, int zeroFill) = 0;
  // Grows and keeps what is there.
  virtual HRESULT EnsureCapacity(unsigned vertexCount, unsigned normalCount, int textures,
                                 int textureDimension, int uv, int tangents);
  virtual float* GetVertices() = 0;
  virtual float* GetNormals() = 0;
  virtual float* GetTextures() = 0;
  virtual float* GetUV() = 0;
  virtual float* GetTangents() = 0;
  virtual float* GetBinormals() = 0;
  virtual float* GetBarTangent1();
  virtual float* GetBarTangent2();
  virtual HRESULT SetTextures(const float* textures, int textureDimension, unsigned flags);
  virtual HRESULT SetUV(const float* uv, unsigned flags);
  virtual void Empty() = 0;
  virtual l_QORVizVertexBufferEditHelper* GetEditHelper_Impl();
  // Takes the set over.
  virtual HRESULT AddTextureCoordinateSet(const QORVisTextureCoordinateSet* set);
  void SetInEdition(int on);
  void SetIsEmpty(bool empty) { _storage = (_storage & ~EmptyFlag) | (empty ? EmptyFlag : 0); }

 private:
  uint32_t _storage = NoStorage;  // bit 31: the arrays were dropped
  std::atomic<uint32_t> _share{0};
};
