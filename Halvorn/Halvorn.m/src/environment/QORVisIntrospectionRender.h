#pragma once

#include "System/QORHandler.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "environment/QORVisIntrospectionData.h"

// Measures the scene of a support, for its ground and its shadows.
class QOR_EXPORT QORVisIntrospectionRender : public QOR3DBoundingBoxRender {
 public:
  // A box comes before a lowest coordinate, and of those only the first is measured.
  enum Flag : int {
    Box = 1,
    BoxOf3DElements = 2,
    NoCompiledReps = 4,
    LowestZ = 8,
    LowestY = 16,
    LowestX = 32
  };

  QORVisIntrospectionRender(const QORSupport& support, int flags);

  // What was drawn so far. The render keeps its reference.
  QORVisIntrospectionData* UpdateData();

  using QOR3DBoundingBoxRender::DrawRepresentation;
  using QOR3DBoundingBoxRender::EndDrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;
  // What keeps its size on the screen counts by its place: no zoom moves the ground.
  void ImmediateDraw3DAnnotationText(const float* position, const QORUnicodeString& text,
                                     QORAnchorPoint anchor, float height, int option) override;
  void ImmediateDraw3DImagePixel(const float* position, const QORPixelImage* image, int dx, int dy,
                                 int alphaMode) override;

 private:
  const QORHandler<QORVisIntrospectionData> _data;
};
