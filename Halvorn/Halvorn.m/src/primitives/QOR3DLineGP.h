#pragma once

#include "primitives/QORGPTypes.h"
#include "primitives/QORGraphicPrimitive.h"

class IVisSG3DPolyline;
class QORMathPolyBuffers;
class QORViz3DLine;

// Polyline of points of its own. The kind is a QORLineKind, and 3 is closed too; 4 added marks the line,
// which is then drawn dashed and highlighted.
class QOR_EXPORT QOR3DLineGP : public QORGraphicPrimitive {
  QORDeclareClass;

  QOR3DLineGP() = default;
  QOR3DLineGP(const QOR3DLineGP& source);
  // The mode is a QORPointsMode.
  QOR3DLineGP(const float* points, int count, int allocMode, int kind);
  QOR3DLineGP(const QORMathPolyBuffers* buffers, int kind);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* gp);

  using QORGraphicPrimitive::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  const QORVizMetaClass& MetaClass() const override;
  const char* VizIsA() const override;
  IVisSG3DPolyline* GetIVisSG3DPolyline() const;
  void Draw(QORRender& render) override;
  int DetailCulling(QORRender* render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  static void Skip(QORStreamer& streamer);
  unsigned GetSizeInBytes(int mode) const override;
  QORVizPrimitive* GetVizPrimitive(int& owned) const override;
  void SetVizPrimitive(QORVizPrimitive* line, int keep) override;

  void GetReadOnly(const float** points, int* count, int* kind) const;
  int GetAllocMode() const { return _owned; }
  int IsMarked() const { return _marked; }
  // Two points too far apart for a useful bounding sphere are TessInfinite. The scale stretches "far".
  TessFlag GetTessStatus() const { return static_cast<TessFlag>(_tessStatus); }
  TessFlag GetTessStatus(float scale) const;
  void SetTessStatus(TessFlag status) { _tessStatus = status; }

 protected:
  ~QOR3DLineGP() override;
  // The number of points changes: what a class keeps for each of them no longer fits.
  virtual void DropValuesOfPoints() {}

 private:
  friend class QOR3DLineGPEditHelper;

  // Takes a copy, or points at the array. A line that finds no memory is empty.
  void SetPoints(const float* points, uint32_t count, bool copy);
  void CheckLongSegment();

  const float* _points = nullptr;
  uint32_t _count : 26 = 0;
  uint32_t _marked : 1 = 0;
  uint32_t _kind : 2 = 0;
  uint32_t _owned : 1 = 0;
  uint32_t _tessStatus : 2 = TessNone;
};

// An open line with a stream tag of its own.
class QOR_EXPORT QOR3DPolylineGP : public QOR3DLineGP {
  QORDeclareClass;

  QOR3DPolylineGP() = default;
  QOR3DPolylineGP(const QOR3DPolylineGP& source) = default;
  QOR3DPolylineGP(const float* points, int count, int allocMode);

  void Stream(QORStreamer& streamer, int writeTag) override;

 protected:
  ~QOR3DPolylineGP() override;
};

// A line with a curve parameter and perhaps a tangent for each point.
class QOR_EXPORT QOR3DLineGPWithCrvParams : public QOR3DLineGP {
  QORDeclareClass;

  QOR3DLineGPWithCrvParams() = default;
  QOR3DLineGPWithCrvParams(const QOR3DLineGPWithCrvParams& source);
  QOR3DLineGPWithCrvParams(const float* points, int count, int allocMode, int kind, const float* parameters);

  const char* VizIsA() const override;
  using QOR3DLineGP::GetReadOnly;
  void GetReadOnly(const float** points, int* count, int* kind, const float** parameters) const;
  virtual HRESULT GetCrvParamsReadOnly(const float** parameters) const;
  virtual HRESULT GetTangentsReadOnly(const float** tangents) const;

 protected:
  ~QOR3DLineGPWithCrvParams() override;
  void DropValuesOfPoints() override;

  // Without a copy it takes the array over.
  virtual HRESULT SetTangents(float* tangents, int copy);

 private:
  friend class QOR3DLineGPEditHelper;

  float* _parameters = nullptr;
  float* _tangents = nullptr;
};

// Inner smooth edge of a shape: drawn only when hidden lines are removed, when highlighted or furtive.
class QOR_EXPORT QOR3DInternalSmoothEdgeGP : public QOR3DLineGP {
  QORDeclareClass;

  QOR3DInternalSmoothEdgeGP() = default;
  QOR3DInternalSmoothEdgeGP(const QOR3DInternalSmoothEdgeGP& source) = default;
  QOR3DInternalSmoothEdgeGP(const float* points, int count, int allocMode, int kind);

  void Draw(QORRender& render) override;
  void Stream(QORStreamer& streamer, int writeTag) override;

 protected:
  ~QOR3DInternalSmoothEdgeGP() override;

 private:
  static bool InternalIsDrawable(const QORRender& render);
};
