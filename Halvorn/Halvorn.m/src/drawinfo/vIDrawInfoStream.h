#pragma once

#include <cstddef>

#include "base/QORPermanentVector.h"
#include "drawinfo/vSmallVector.h"
#include "graph/QORRepWeakRef.h"

class QORVizVertexBuffer;
class VisRawBuffer;
class vDrawInformation;
class vIDrawInfoDataStrategy;

// Which texture coordinates the vertices of a stream carry.
enum class TextureSetup : uint8_t {
  None = 0,
  Coordinates3D = 1,  // of the vertex buffer, behind the normals
  SeparateSet = 2     // the stream has nothing but the set of its UV key
};
// How its normals, tangents and binormals are coded: in three floats, or in four bytes.
enum class UnitVectorSetup : uint8_t { Floats = 0, Octahedral8 = 1, Octahedral12 = 2, Octahedral16 = 3 };

// The vertices or the indices of a vertex assembly. A stream holds no bytes: whoever needs them has its data
// strategy write them from the rep, straight to where they are wanted. Buffer factories make streams, with a
// count of 0; every assembly that uses one holds a reference.
class QOR_EXPORT vIDrawInfoStream {
 public:
  enum AttributeType : uint8_t { eHalf, eFloat, eDouble, eChar, eShort, eInt, eUChar, eUShort, eUInt };
  enum AttributeRole : uint8_t {
    eIndex,  // or whatever has no role
    ePosition,
    eNormal,
    eColor,
    eUV,
    eTangent,
    eBiNormal,
    eFixedSizeOriginAndLengthInMM,
    eArrowXAxisAndXValue,
    eArrowOriginAndYValue,
    eArrowTextScreenAndTextureCoord,
    eCurveParameter  // one float; with four, bone data
  };
  static constexpr unsigned MaxStreams = 8;

  // Of one component; 0 for a code that is no type.
  static unsigned GetAttributeSize(AttributeType type);

  struct AttributeDesc {
    AttributeDesc() = default;
    AttributeDesc(AttributeRole role, AttributeType type, uint8_t count, uint8_t stream = 0)
        : role(role), type(type), count(count), stream(stream) {}
    AttributeDesc(AttributeRole role, AttributeType type, uint8_t count, uint32_t offset, uint32_t stride,
                  VisRawBuffer* data)
        : AttributeDesc(role, type, count, offset, stride, 0, data) {}
    AttributeDesc(AttributeRole role, AttributeType type, uint8_t count, uint32_t offset, uint32_t stride,
                  uint8_t stream, VisRawBuffer* data)
        : role(role), type(type), count(count), stream(stream), offset(offset), stride(stride), data(data) {}

    unsigned GetSize() const { return count * GetAttributeSize(type); }
    // Wherever the values lie or come from.
    bool operator==(const AttributeDesc& other) const {
      return role == other.role && type == other.type && count == other.count && offset == other.offset &&
             stride == other.stride;
    }

    AttributeRole role = eIndex;
    AttributeType type = eFloat;
    uint8_t count = 0;
    uint8_t stream = 0;  // the vertex buffer that it lies in
    uint32_t offset = 0;
    uint32_t stride = 0;           // 0 is tightly packed
    VisRawBuffer* data = nullptr;  // where the values are already, at this offset and stride; borrowed
    const char* name = nullptr;    // by which shaders know it; a literal
  };
  using Declaration = vSmallVector<AttributeDesc, 4>;

  // The layout and the size of a vertex stream.
  struct QOR_EXPORT VBDesc {
    void AddAttrib(const AttributeDesc& attribute);
    // For whoever fills the attributes directly.
    void ComputeFlags();
    // Interleaves the attributes of each buffer, which must follow one another.
    void ComputeOffsetsAndStrides();
    // Of one buffer, 0 when it has no attribute, and of all together.
    unsigned GetStride(unsigned stream) const;
    unsigned GetStride() const;
    // The first one of that role, or null.
    const AttributeDesc* Find(AttributeRole role) const;

    uint16_t GetFlags() const { return flags; }
    bool Has(AttributeRole role) const { return flags >> role & 1; }
    bool hasPosition() const { return Has(ePosition); }
    bool hasNormal() const { return Has(eNormal); }
    bool hasUV() const { return Has(eUV); }
    bool hasUV(unsigned& componentCount) const;
    bool isTextureStream() const { return hasUV(); }
    bool hasTangent() const { return Has(eTangent); }
    bool hasBiNormal() const { return Has(eBiNormal); }
    bool hasFixedSizeOriginAndLengthInMM() const { return Has(eFixedSizeOriginAndLengthInMM); }
    bool hasArrowXAxisAndXValue() const { return Has(eArrowXAxisAndXValue); }
    bool hasArrowOriginAndYValue() const { return Has(eArrowOriginAndYValue); }
    bool hasArrowTextScreenAndTextureCoord() const { return Has(eArrowTextScreenAndTextureCoord); }

    Declaration attributes;
    uint32_t vertexCount = 0;
    uint16_t flags = 0;  // a bit for each role
    // Between drawable and engine; the factories of this library don't read them.
    uint32_t secondCount = 0;
    int32_t index = -1;
    uint8_t tags[3] = {};
  };

  class LayoutVisitor {
   public:
    virtual void Visit(const AttributeDesc& attribute) = 0;

   protected:
    ~LayoutVisitor() = default;
  };

  // What a data strategy needs to know to fill the stream long after it was declared.
  class vLazyLoadingData {
   public:
    explicit vLazyLoadingData(QORRep* rep = nullptr) : _rep(rep) {}
    vLazyLoadingData(QORRep* rep, uint32_t semantic, uint32_t uvKey, TextureSetup texture,
                     UnitVectorSetup unitVectors, uint8_t lodStart, uint8_t lodCount, bool primitiveRestart)
        : _rep(rep),
          _semantic(semantic),
          _uvKey(uvKey),
          _lodStart(lodStart),
          _lodCount(lodCount),
          _texture(texture),
          _unitVectors(unitVectors),
          _primitiveRestart(primitiveRestart) {}
    vLazyLoadingData(QORRep* rep, uint32_t semantic, uint32_t uvKey, TextureSetup texture,
                     UnitVectorSetup unitVectors, bool isLOD, bool primitiveRestart)
        : vLazyLoadingData(rep, semantic, uvKey, texture, unitVectors, 0, isLOD, primitiveRestart) {}

    const QORRep_WR& GetRep() const { return _rep; }
    uint32_t GetSemantic() const { return _semantic; }
    uint32_t GetUVKey() const { return _uvKey; }
    uint8_t GetLODStart() const { return _lodStart; }
    uint8_t GetLODCount() const { return _lodCount; }
    bool IsLOD() const { return _lodCount != 0; }
    TextureSetup GetTextureSetup() const { return _texture; }
    UnitVectorSetup GetUnitVectorSetup() const { return _unitVectors; }
    bool GetPrimitiveRestart() const { return _primitiveRestart; }

   private:
    QORRep_WR _rep;
    uint32_t _semantic = 0;
    uint32_t _uvKey = 0;
    uint8_t _lodStart = 0;
    uint8_t _lodCount = 0;
    TextureSetup _texture{};
    UnitVectorSetup _unitVectors{};
    bool _primitiveRestart = false;
  };

  virtual ~vIDrawInfoStream();
  virtual void AddRefStream() = 0;
  virtual void ReleaseStream() = 0;

  virtual void GetLayout(LayoutVisitor& visitor) const = 0;
  // What GetLayout tells, with the number of elements: of all buffers, or of one.
  VBDesc GetVBDesc() const;
  VBDesc GetVBDesc(unsigned stream) const;
  // Vertices or indices.
  virtual unsigned GetCount() const = 0;

  // Filling. The strategy is taken over; the arguments of the copy are those of the strategy's.
  virtual vIDrawInfoDataStrategy* GetDataStrategy() const = 0;
  virtual void SetDataStrategy(vIDrawInfoDataStrategy* strategy);
  virtual bool CopyBufferData(void* destination, size_t start, size_t size, unsigned baseVertex,
                              const VBDesc* layout) = 0;
  // The content of an index stream, of whatever width; restarts have all bits.
  QORPermanentVector<uint32_t> ReadIndices();
  // So many vertices of one of its buffers.
  bool FillVertexStream(void* destination, unsigned stream, unsigned count, vIDrawInfoDataStrategy* strategy);
  void SetLazyLoadingData(QORRep* rep, uint32_t semantic, uint8_t lodStart, uint8_t lodCount,
                          bool primitiveRestart, uint32_t uvKey, TextureSetup texture,
                          UnitVectorSetup unitVectors);
  // For all levels of detail, or for none.
  void SetLazyLoadingData(QORRep* rep, uint32_t semantic, bool isLOD, bool primitiveRestart, uint32_t uvKey,
                          TextureSetup texture, UnitVectorSetup unitVectors);
  const vLazyLoadingData& GetLazyLoadingData() const { return _lazyLoadingData; }
  // Of this rep; with null, of the stream's own while that lives.
  virtual vDrawInformation* GetDrawInfo(QORRep* rep) const;
  virtual void SetDrawInfo(vDrawInformation*) {}

  // For streams that keep their bytes, in memory or on the device. Null unless they lie in memory.
  virtual const void* GetIndexStream() const = 0;
  virtual const void* GetVertexStream() const = 0;
  virtual bool ResetStream() = 0;
  virtual bool PreserveGeometry() = 0;
  virtual void UnloadInfoStreamFromGPU() = 0;

 private:
  vLazyLoadingData _lazyLoadingData;
};

// Writes the bytes of a stream.
class QOR_EXPORT vIDrawInfoDataStrategy {
 public:
  virtual ~vIDrawInfoDataStrategy();
  // The destination has `size` bytes, and the data of this stream begins `start` bytes into it: nothing is
  // written at or past the end. The base vertex is added to every index but restarts. Whoever asks for
  // indices fills the destination with 0xFF before. Without a layout, that of the stream holds. False when
  // nothing was written.
  virtual bool CopyBufferData(vIDrawInfoStream& stream, void* destination, size_t start, size_t size,
                              unsigned baseVertex, const vIDrawInfoStream::VBDesc* layout) = 0;
  // The buffer whose positions and normals are those of the vertex stream; null where no single one is.
  virtual const QORVizVertexBuffer* FindVertices(const vIDrawInfoStream&) const { return nullptr; }
};
