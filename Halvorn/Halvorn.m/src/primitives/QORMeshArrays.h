/*
 * Gathers the raw arrays of a mesh in one struct and turns them into the view that mesh code
 * reads. The derived class borrows the arrays from a primitive in its constructor and hands them
 * back in its destructor, so a view taken from it is for use within its lifetime.
 */
#pragma once

#include "mesh/QORViz3DFace.h"
#include "primitives/QOR3DBoundingGP.h"

// Triangles, strips and fans, which hold offsets into the floats of the vertices.
struct QORMeshArrays {
  QORViz3DFaceView GetView() const {
    // A null array or a negative count gives 0, so the view never pairs a size with a missing
    // array.
    const auto size = [](const void* array, int count) {
      return array && count > 0 ? static_cast<unsigned>(count) : 0;
    };
    return {.indices = {triangles, strips, fans},
            .count = {size(triangles, triangleCount), size(strips, stripCount), size(fans, fanCount)},
            .lengths = {nullptr, reinterpret_cast<const unsigned*>(stripLengths),
                        reinterpret_cast<const unsigned*>(fanLengths)},
            .normal = normalFloats == 3 ? normals : nullptr};
  }

  const float *vertices = nullptr, *normals = nullptr;
  int vertexFloats = 0, normalFloats = 0;  // 3 for one normal of all
  const int *triangles = nullptr, *strips = nullptr, *stripLengths = nullptr, *fans = nullptr,
            *fanLengths = nullptr;
  int triangleCount = 0, stripCount = 0, fanCount = 0;
};

// Those of a primitive, which may have to make them for each reader.
class QORMeshOfPrimitive : public QORMeshArrays {
 public:
  explicit QORMeshOfPrimitive(const QOR3DBoundingGP& gp) {
    gp.GetReadOnly(&_allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount,
                   &strips, &stripCount, &stripLengths, &fans, &fanCount, &fanLengths, nullptr, nullptr,
                   nullptr);
  }
  // A copy would hand the same arrays to Clear twice.
  QORMeshOfPrimitive(const QORMeshOfPrimitive&) = delete;
  QORMeshOfPrimitive& operator=(const QORMeshOfPrimitive&) = delete;
  ~QORMeshOfPrimitive() {
    QOR3DBoundingGP::Clear(&_allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles,
                           &triangleCount, &strips, &stripCount, &stripLengths, &fans, &fanCount,
                           &fanLengths);
  }

 private:
  // Filled by GetReadOnly and handed back to Clear, so nothing may change it in between.
  int _allocated = 0;
};
