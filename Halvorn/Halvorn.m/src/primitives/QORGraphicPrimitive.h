#pragma once

#include <atomic>

#include "System/QORBaseUnknown.h"

class IVisSGObject;
class IVisSGPrimitive;
class QORIGPVisitor;
class QORMappingOperator;
class QORRender;
class QORStreamer;
class QORVizMetaClass;
class QORVizMetaClassList;
class QORVizPrimitive;
enum class QORHostTextures : int;

// Drawable leaf of the scene graph, a "GP". A rep takes over the reference of the creation and lets go with
// Destroy; during a traversal it calls Draw, which calls back the render's operation for this kind. A
// primitive that a rep holds is changed through its edit helper only.
//
// An application's own class holds primitives of the library and draws those; then it is picked, measured,
// read and sent as well. Where it holds only one, Visit passes the visitor on to that, so that the engine
// knows it, too. Readers look without a view: one whose shape depends on it is a QORDynamicGP.
//
// Primitives are the most numerous objects of a scene. Their scene-graph interface lies right before them in
// the same block, hence the own operator new; no member may need an alignment of 16.
class QOR_EXPORT QORGraphicPrimitive : public QORBaseUnknown {
  QORDeclareClass;

  static void* operator new(size_t size) noexcept;
  static void operator delete(void* gp);
  QORGraphicPrimitive& operator=(const QORGraphicPrimitive&) = delete;

  using QORBaseUnknown::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  uint32_t AddRef() override;
  uint32_t Release() override;
  // Releases; null is allowed.
  static void Destroy(QORGraphicPrimitive* gp);

  // The kind, which a primitive shares with its packed form.
  using QORBaseUnknown::IsAKindOf;
  virtual int IsAKindOf(const QORVizMetaClassList& kinds) const;
  virtual int IsAKindOf(const QORVizMetaClass& kind) const;
  virtual const QORVizMetaClass& MetaClass() const;
  virtual const char* VizIsA() const;
  virtual IVisSGObject* GetInterface() const;
  IVisSGPrimitive* GetIVisSGPrimitive() const;

  virtual void Draw(QORRender& render) = 0;
  // Whether any part of it is of interest to the render.
  virtual int DetailCulling(QORRender* render);
  virtual void Visit(QORIGPVisitor& visitor) const;

  virtual void ComputeTextureCoordinates(const QORMappingOperator& mapping);
  // False when no coordinates have changed.
  virtual bool HandleHostTextures(QORHostTextures step);
  virtual void Empty();
  virtual void ResetDLs();
  // The packed form; `owned` tells the caller to release it.
  virtual QORVizPrimitive* GetVizPrimitive(int& owned) const;
  virtual void SetVizPrimitive(QORVizPrimitive* primitive, int copy);
  // 3 the object, 2 its arrays, 0 what it owns, other modes everything.
  virtual unsigned GetSizeInBytes(int mode) const;

  virtual void Stream(QORStreamer& streamer, int writeTag);
  virtual void UnStream(QORStreamer& streamer);
  static void Skip(QORStreamer& streamer);
  static void Reset() {}

  // Bytes that an application attaches, fewer than 65,535. GetDecoration answers a copy that the caller
  // frees; null and success when there are some but nobody knows them.
  HRESULT GetDecoration(char*& bytes, int& length) const;
  void SetDecoration(const char* bytes, int length);
  bool IsDecoration() const { return _decoration != nullptr; }
  static char* GetUnknownDecoration() { return &_gpUnknownDecoration; }

  // The modeller's identifier of the geometry.
  unsigned GetZRWId() const { return _zrwId; }
  void SetZRWId(unsigned id) { _zrwId = id; }
  uint32_t GetRefCount() const { return m_cRef.load(std::memory_order_relaxed); }
  // How many shared owners hold it, see QORGPShareCountHandler.
  unsigned GetShareCount() const { return _share.load(std::memory_order_relaxed) & ShareCount; }
  int IsInEdition() const { return (_share.load(std::memory_order_relaxed) & InEdition) != 0; }

  static char _gpUnknownDecoration;

 protected:
  QORGraphicPrimitive();
  QORGraphicPrimitive(const QORGraphicPrimitive& source);
  ~QORGraphicPrimitive() override;

  // What a class answers to QueryInterface for the interfaces of its adapter.
  HRESULT AnswerInterface(void** out);

 private:
  friend class QORCacheOfDestroyedElements;
  friend class QORGPShareCountHandler;
  friend class QORGraphicPrimitiveEditHelper;
  friend class QORVisualizationScheduler;
  static constexpr uint32_t InEdition = 1u << 31, InSlot = 1u << 30, ShareCount = InSlot - 1;

  void SetInEdition(int on);
  bool HasOwnDecoration() const { return _decoration && _decoration != &_gpUnknownDecoration; }
  void FreeDecoration();

  char* _decoration = nullptr;  // 16-bit length and the bytes, or the address of the marker above
  uint32_t _zrwId = 0;
  std::atomic<uint32_t> _share{0};
};
