#pragma once

#include "System/QORHandler.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "environment/QORVisIntrospectionData.h"

// Measures the scene of a support, for its ground and its shadows. These stay where they are when the camera
// moves: what keeps its size on the screen counts by its place, and what turns to the viewer as it stands.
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

  void Measure(QORViewpoint& viewpoint);
  // What was measured so far. The render keeps its reference.
  QORVisIntrospectionData* UpdateData();

  using QOR3DBoundingBoxRender::DrawRepresentation;
  using QOR3DBoundingBoxRender::EndDrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;

 private:
  const QORHandler<QORVisIntrospectionData> _data;
};
