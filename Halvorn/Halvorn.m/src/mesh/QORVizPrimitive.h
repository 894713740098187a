#pragma once

#include <cstddef>

#include "System/QORSysTypes.h"

class QOR3DViewpoint;
class QOR3DViewport;
class QORRender;
class QORStreamer;
class QORUVGeometry;
class QORVizMetaClass;
class QORVizMetaClassList;

// Base of the packed geometry that graphic primitives own and renders visit. It has no members: derived
// classes are as small as their data allows, and keep their reference count in a spare byte.
//
// A new primitive has one reference, its creator's; the last Release ends it, or leaves that to the scheduler
// while a frame may still draw it. Any number of threads may count a primitive.
class QOR_EXPORT QORVizPrimitive {
 public:
  // The kind, which a graphic primitive shares with its packed form.
  virtual int IsAKindOf(const QORVizMetaClassList& kinds) const;
  virtual int IsAKindOf(const QORVizMetaClass& kind) const;
  virtual const QORVizMetaClass& MetaClass() const;
  virtual const char* VizIsA() const;

  virtual QORVizPrimitive* Duplicate() = 0;
  virtual void Draw(QORRender& render, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport);
  virtual void Draw(QORRender& render) = 0;
  // Whether any part of it is of interest to the render.
  virtual int DetailCulling(QORRender* render);
  virtual void Stream(QORStreamer& streamer, int withId);
  virtual void UnStream(QORStreamer& streamer);
  virtual void Empty();
  virtual void ResetDLs();
  virtual void SetAllocMode(unsigned mode);
  virtual unsigned GetAllocMode();
  virtual unsigned GetId();
  // The record kind: 1 face, 2 edge, 3 line, 4 face with levels of detail, 5 marker, 6 plane symbol.
  virtual unsigned char GetStreamId() const;
  // A new reference.
  virtual QORUVGeometry* GetGeometry();
  virtual unsigned AddRef();
  virtual unsigned Release();
  virtual unsigned GetRefCount();
  // 3 the object, 0 what it owns, other modes both.
  virtual unsigned GetSizeInBytes(int mode);
  virtual HRESULT QueryInterface(const GUID& iid, void** out);

  // Ends the primitive whatever its count: only for Release.
  void Destroy();

  // The narrowest width for indices from this stream, as vertex numbers and as float offsets: 0, 1, 2 for 8,
  // 16 and 32 bits.
  static unsigned ComputePackedUnStreamIndexType(QORStreamer& streamer);
  static unsigned ComputeUnStreamIndexType(QORStreamer& streamer);

  // Concrete classes have a pair of their own: their scene-graph interface lies right before them.
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* primitive);

 protected:
  friend class QORCacheOfDestroyedElements;
  friend class QORVisualizationScheduler;

  QORVizPrimitive() = default;
  QORVizPrimitive(const QORVizPrimitive&) {}
  QORVizPrimitive& operator=(const QORVizPrimitive&) { return *this; }
  virtual ~QORVizPrimitive();

  // Counting in a byte that lies by itself: other threads may read the rest meanwhile. Once it is full,
  // QORVizGarbageCollector has the count. All answer it; when Uncount answers 0 the caller ends the
  // primitive.
  unsigned Count(uint8_t& field) const;
  unsigned Uncount(uint8_t& field) const;
  unsigned GetCount(uint8_t field) const;

  // The scene-graph interface before this primitive, with a reference.
  HRESULT AnswerInterface(void** out);
};
