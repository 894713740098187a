#pragma once

#include "primitives/QORGPTypes.h"
#include "primitives/QORPlainGP.h"
#include "twod/QOR2DArea.h"

// An area in 2D, or its outline. Without primitives the points go around one polygon; else there are
// triangles (4), strips (5) and fans (6), each with a length, whose indices start at 1 and lie back to back.
class QOR_EXPORT QOR2DPolygonGP : public QOR2DPlainGP {
  QORDeclareClass;

  QOR2DPolygonGP() = default;
  // Copies all. With indices that no point has, the polygon is empty.
  QOR2DPolygonGP(const float* points, int count, int fill, int primitiveCount, const int* kinds,
                 const int* lengths, const int* indices);
  QOR2DPolygonGP(const QOR2DPolygonGP&) = default;

  void Get(const float** points, int* count, int* fill, int* primitiveCount, const int** kinds,
           const int** lengths, const int** indices) const;
  int IsFilled() const { return _fill; }
  // What a polygon without primitives covers; it is kept.
  const QOR2DArea::Triangles& GetArea() const;

  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  ~QOR2DPolygonGP() override;

 private:
  void CheckPrimitives();

  QOR2DPoints _points;
  int _fill = 0;
  QOR2DArray<int> _kinds, _lengths, _indices;
  QOR2DArea _area;
};
