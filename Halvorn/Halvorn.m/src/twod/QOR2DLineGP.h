#pragma once

#include "primitives/QORGPTypes.h"
#include "primitives/QORGraphicPrimitive.h"
#include "twod/QOR2DArray.h"

class IVisSG2DPolyline;

// Lines in 2D. The type is a QORLineKind. Two points a million or more apart stand for an endless line.
class QOR_EXPORT QOR2DLineGP : public QORGraphicPrimitive {
  QORDeclareClass;

  QOR2DLineGP() = default;
  // Without a copy the points must outlive the line.
  QOR2DLineGP(const float* points, int count, int copy, int lineType);
  QOR2DLineGP(const QOR2DLineGP&) = default;
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* gp);

  using QORGraphicPrimitive::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG2DPolyline* GetIVisSG2DPolyline() const;
  const QORVizMetaClass& MetaClass() const override;
  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

  void Get(const float** points, int* count, int* lineType) const;
  TessFlag GetTessStatus() const { return _tessStatus; }
  // The scale stretches what counts as far.
  TessFlag GetTessStatus(float scale) const;
  void SetTessStatus(TessFlag status) { _tessStatus = status; }

 protected:
  ~QOR2DLineGP() override;

 private:
  QOR2DPoints _points;
  int _lineType = 1;
  TessFlag _tessStatus = TessNone;
};

// A tessellated curve that knows how it starts and ends.
class QOR_EXPORT QOR2DLineGeometryGP : public QOR2DLineGP {
  QORDeclareClass;

  QOR2DLineGeometryGP() = default;
  QOR2DLineGeometryGP(const float* points, int count, const float tangents[4], int copy, int lineType);
  QOR2DLineGeometryGP(const QOR2DLineGeometryGP&) = default;

  const QORMathVector2Df& GetStartTangent() const { return _start; }
  const QORMathVector2Df& GetEndTangent() const { return _end; }

  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  ~QOR2DLineGeometryGP() override;

 private:
  QORMathVector2Df _start, _end;
};
