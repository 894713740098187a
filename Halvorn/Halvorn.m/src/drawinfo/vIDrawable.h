#pragma once

#include "System/QORBaseUnknown.h"
#include "drawinfo/vIDrawInfoStream.h"

class QOR3DBoundingSphere;
class QOR4x4Matrix;
class QORAABox;
class QORUnicodeString;
class VisGPGPUPrimitive;
class VisMaterialApplication;
class vDrawableData;
class vIVertexAssembly;

inline constexpr IID IID_vIDrawable = QORMakeGuid("{90CB18EB-9EF0-44D4-A1E4-6FB2E64B0BB6}");

// How the render engine gets at the reps of one class. RetrievevIDrawable finds the one drawable of a rep's
// class, which keeps nothing itself: what it computes is stored with the rep.
class QOR_EXPORT vIDrawable : public QORBaseUnknown {
  QORDeclareClass;

  enum DrawInfoLifecycle : int {
    KeptByRep = 0,
    KeptByCaller = 1  // also for a rep that has no place for draw information
  };

  // Makes the streams and assemblies of draw information, in whatever memory its engine draws from.
  class QOR_EXPORT BufferFactory {
   public:
    using VBDesc = vIDrawInfoStream::VBDesc;

    enum FactoryPropertyOption : uint32_t {
      OwnAssemblies = 0,  // the factory has them ready, see GetAssembly; streams get no data strategy
      PackedUnitVectors = 1,
      PrimitiveRestart = 2,
      UniquePositionBuffer = 3  // all other attributes lie in a second buffer
    };

    // What a factory keeps from one build of a rep to the next. Counted from 0.
    class QOR_EXPORT Memento {
     public:
      virtual ~Memento();
      void AddRef() { ++_references; }
      void Release();

     private:
      std::atomic<uint32_t> _references{0};
    };

    virtual ~BufferFactory();
    virtual bool GetFactoryOption(FactoryPropertyOption) const { return false; }
    // Begins a build. Without a memento the factory makes its own, if it wants one.
    virtual void AttachMemento(QORRep& rep, Memento* memento) = 0;
    virtual Memento* GetMemento() const = 0;

    // Each answers null when it can't. Attributes may come with raw buffers that hold their values, and so
    // may indices; the caller keeps its references on those.
    virtual vIVertexAssembly* CreateAssembly() = 0;
    virtual vIDrawInfoStream* CreateVertexBuffer(const VBDesc& description) = 0;
    virtual vIDrawInfoStream* CreateNamedVertexBuffer(const VBDesc& description,
                                                      const QORUnicodeString& iIdentifier) = 0;
    virtual vIDrawInfoStream* CreateIndexBuffer(unsigned sizeInBytes, vIDrawInfoStream::AttributeType iFormat,
                                                VisRawBuffer* indices) = 0;
    virtual vIVertexAssembly* GetAssembly(unsigned) { return nullptr; }

    // Assembly and stream are of this factory. The assembly takes a reference.
    virtual void SetAssemblyVertexBuffer(vIVertexAssembly* assembly, vIDrawInfoStream* iBuffer) = 0;
    virtual void SetAssemblyIndexBuffer(vIVertexAssembly* assembly, vIDrawInfoStream* iBuffer) = 0;
    virtual void AddAssemblyVertexBuffer(vIVertexAssembly* assembly, vIDrawInfoStream* iBuffer) = 0;
  };

  class MaterialEnumerator {
   public:
    virtual void EnumerateMaterialsCallback(VisMaterialApplication* application) = 0;

   protected:
    ~MaterialEnumerator() = default;
  };
  class GPGPUPrimitiveEnumerator {
   public:
    virtual void EnumerateGPGPUPrimitivesCallback(VisGPGPUPrimitive* primitive) = 0;

   protected:
    ~GPGPUPrimitiveEnumerator() = default;
  };

  // Whether the rep can become draw information, and whether observers may follow it. With `checkRoot`, only
  // a rep that has a place for draw information can. The data stays the rep's.
  virtual HRESULT IsCompilable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                               vDrawableData*& data) = 0;
  // How many pieces the rep is drawn in, with a placement and bounds for each. Data that comes for a rep
  // without a place for it is the caller's.
  virtual HRESULT GetNumberOfGeometries(QORRep& rep, DrawInfoLifecycle lifecycle, unsigned& count,
                                        const QOR4x4Matrix*& matrices, const QOR3DBoundingSphere*& spheres,
                                        vDrawableData*& data) = 0;
  // That of one piece, built when it is missing; the rep keeps it.
  virtual HRESULT ComputeDrawInfo(QORRep& rep, unsigned lod, vDrawInformation*& info) = 0;
  // Builds one for the caller.
  virtual HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                             BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                             vDrawableData* data);
  virtual HRESULT ClearDrawInformation(QORRep& rep) = 0;

  virtual HRESULT GetGeomBE(QORRep& rep, unsigned lod, QOR3DBoundingSphere& sphere) = 0;
  virtual HRESULT SetBoundingBox(QORRep& rep, const QORAABox& box) = 0;
  virtual HRESULT GetBoundingBox(QORRep& rep, QORAABox& box) = 0;
  virtual HRESULT EnumerateMaterials(QORRep& rep, MaterialEnumerator& enumerator) = 0;
  virtual HRESULT EnumerateGPGPUPrimitives(QORRep& rep, GPGPUPrimitiveEnumerator& enumerator) = 0;
  // Whether such reps show nothing in this view mode.
  virtual bool SkipDrawsForViewMode(uint32_t viewMode) = 0;
};
