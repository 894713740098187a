#pragma once

#include "reps/QOR3DRep.h"

class QOR3DBagRep;
class QOR3DMirrorGP;

// A planar mirror, and the paths to what is seen in it. The rep only hands its surface to renders: a driver
// that draws reflections asks it for the rest.
class QOR_EXPORT QOR3DMirrorRep : public QOR3DRep {
  QORDeclareClass;

  // The surface as QOR3DPlanarFaceGP takes it; all is copied.
  static QOR3DMirrorRep* CreateRep(const float* vertices, int vertexFloats, const float* normal,
                                   const int* triangles, int triangleCount, const int* strips, int stripCount,
                                   const int* stripLengths, const int* fans, int fanCount,
                                   const int* fanLengths);
  static QOR3DMirrorRep* CreateRep(const QORStreamer&) { return new QOR3DMirrorRep; }
  QOR3DMirrorRep(const QOR3DMirrorRep&) = delete;
  QOR3DMirrorRep& operator=(const QOR3DMirrorRep&) = delete;

  void GetMirrorCoord(QORMathPointf& point, QORMathVectorf& normal) const {
    point = _point, normal = _normal;
  }
  int IsLinkToGP(const QORGraphicPrimitive* gp) const;
  QORGraphicPrimitive* GetGeomElement(int index) override;
  void SetBlurring(float level, unsigned passCount);
  float GetBlurringLevel() const;
  unsigned GetBlurringNumPass() const;

  // A child for each path, which is copied; null without any.
  QOR3DBagRep* GetMirroredReps() const { return _mirrored; }
  void AddMirroredRep(const QORRepPath& path);
  // In place of all others.
  void DefineMirroredRep(const QORRepPath& path);
  void EmptyMirroredRep();

  void UpdateTextureCoordinates(QORMappingOperator* mapping) override;
  void DrawShading(QORRender& render, int inside) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DMirrorRep(const float* vertices, int vertexFloats, const float* normal, const int* triangles,
                 int triangleCount, const int* strips, int stripCount, const int* stripLengths,
                 const int* fans, int fanCount, const int* fanLengths);
  ~QOR3DMirrorRep() override;

 private:
  QOR3DMirrorRep() = default;

  QORMathPointf _point;
  QORMathDirectionf _normal{1, 0, 0};
  QOR3DMirrorGP* _gp = nullptr;
  QOR3DBagRep* _mirrored = nullptr;
};
