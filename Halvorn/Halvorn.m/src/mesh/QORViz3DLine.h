#pragma once

#include "mesh/QORVizPrimitive.h"

class IVisSG3DPolyline;
class IVisSGObject;
class QOR3DLineGP;

// Packed polyline with points of its own. Types are the kinds of QOR3DLineGP.
class QOR_EXPORT QORViz3DLine : public QORVizPrimitive {
 public:
  static constexpr unsigned MaxPoints = INT32_MAX / 3;

  QORViz3DLine();
  QORViz3DLine(const QORViz3DLine& source);
  QORViz3DLine& operator=(const QORViz3DLine&) = delete;
  // With allocation mode 0 the points stay the caller's and must outlive the line.
  QORViz3DLine(const float* points, unsigned count, unsigned lineType, unsigned allocMode,
               unsigned char fromArrayPool);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* line);

  const QORVizMetaClass& MetaClass() const override;
  const char* VizIsA() const override;
  QORVizPrimitive* Duplicate() override;
  using QORVizPrimitive::Draw;
  void Draw(QORRender& render) override;
  void Stream(QORStreamer& streamer, int withId) override;
  static void Stream(QORStreamer& streamer, QOR3DLineGP* gp);
  void UnStream(QORStreamer& streamer) override;
  void Empty() override;
  void SetAllocMode(unsigned mode) override;
  unsigned GetAllocMode() override;
  unsigned char GetStreamId() const override;
  unsigned AddRef() override;
  unsigned Release() override;
  unsigned GetRefCount() override;
  unsigned GetSizeInBytes(int mode) override;
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  virtual IVisSGObject* GetInterface() const;
  IVisSG3DPolyline* GetIVisSG3DPolyline() const;
  virtual HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& dimension, int option);

  int DetailCulling(QORRender* render) override;
  // The same for any line, in three floats a point.
  static int IsInReach(QORRender* render, const float* points, unsigned count, unsigned lineType);

  void GetReadOnly(const float** points, unsigned* count, unsigned* lineType) const;
  unsigned GetLineType() const { return _state.lineType; }
  // Room for new points, which the caller fills; Empty comes first.
  void Allocate(float** points, unsigned count, unsigned char fromArrayPool, unsigned lineType);

 protected:
  friend class QOR3DLineGP;
  friend class QOR3DLineGPEditHelper;
  ~QORViz3DLine() override;

  // Everything but the references.
  void Swap(QORViz3DLine* other);

 private:
  void FreePoints();

  struct State {
    uint8_t references = 1;
    uint8_t lineType : 2 = 0;
    uint8_t owned : 1 = 1;
    uint32_t count = 0;
  };
  State _state;
  const float* _points = nullptr;
};
