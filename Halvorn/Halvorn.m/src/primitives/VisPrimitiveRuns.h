#pragma once

#include <cmath>
#include <memory>
#include <vector>

#include "Math/QORMathPoint.h"
#include "primitives/VisPrimitive.h"
#include "primitives/VisPrimitiveItem.h"

// Calls f(draw type, points, count) for each run of each index set of a primitive: restarts end a run. What
// has no position is NaN.
template <class F>
void ForEachRun(const VisPrimitive& primitive, unsigned mask, F f) {
  void* cursor = nullptr;
  if (FAILED(primitive.StartIteration(cursor, mask))) return;
  std::vector<QORMathPointf> points;
  for (VisSGPrimitiveItem* next = nullptr; SUCCEEDED(primitive.GetNext(cursor, next)) && next;
       next = nullptr) {
    const std::unique_ptr<VisPrimitiveItem> item(static_cast<VisPrimitiveItem*>(next));
    std::vector<unsigned> ends = item->GetRestarts();
    ends.push_back(item->GetNumberOfVertices() - static_cast<unsigned>(ends.size()));
    unsigned vertex = 0;
    for (const unsigned end : ends) {
      points.clear();
      for (QORMathPointf point; vertex < end; points.push_back(point)) {
        if (FAILED(
                item->GetVertexComponent(vertex++, VisVertexComponent_Position, VisDataType_Floatx3, &point)))
          point.x = NAN;
      }
      if (!points.empty()) f(item->GetConnectivityType(), &points[0].x, static_cast<int>(points.size()));
    }
  }
  primitive.EndIteration(cursor);
}

// Calls f with the corners of each triangle of such a run, whichever way it turns.
template <class F>
void ForEachTriangleOfRun(unsigned drawType, const float* points, int count, F f) {
  const bool isFan = drawType & (VisDrawType_TriangleFan | VisDrawType_TriangleFanRestart);
  for (size_t i = 0; i + 2 < static_cast<size_t>(count); i += drawType == VisDrawType_Triangles ? 3 : 1)
    f(points + (isFan ? 0 : 3 * i), points + 3 * i + 3, points + 3 * i + 6);
}
