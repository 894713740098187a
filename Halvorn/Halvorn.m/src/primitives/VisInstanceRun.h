#pragma once

#include <algorithm>

#include "geometry/QOR4x4Matrix.h"
#include "primitives/VisBufferRuns.h"

// Where the instances of a primitive stand, unless an effect knows better: a matrix for each, of 16 floats
// with the translation last, or else a record that begins with a point.
struct VisInstanceRun : VisBufferRun {
  static constexpr unsigned MatrixSize = 16 * sizeof(float), PointSize = 3 * sizeof(float),
                            HomogeneousSize = 4 * sizeof(float);

  // Those that attributes name; `get` answers as VisAttribute::GetValue.
  bool ReadFrom(auto&& get) {
    uint32_t instanceCount = 0;
    VisRawBuffer* held = nullptr;
    if (FAILED(get(VisAttributeID_InstanceCount, VisDataType_UInt32, &instanceCount)) ||
        FAILED(get(VisAttributeID_InstanceBuffer, VisDataType_Pointer, &held)))
      return false;
    const QORHolder<VisRawBuffer> owned(held);
    return held && (Read(*held, instanceCount), true);
  }
  // So many records that fill the buffer; none unless each has this size at least.
  bool Read(VisRawBuffer& held, unsigned instanceCount, size_t leastSize = PointSize) {
    *this = {};
    const unsigned size = instanceCount ? held.GetSizeInBytes() / instanceCount : 0;
    if (size < leastSize) return false;
    count = instanceCount, stride = size;
    if (Find(QORHold(&held).release(), 0, size)) return true;
    *this = {};
    return false;
  }

  // Fills a unit matrix, row by row, but for its perspective, which nobody draws. False for four floats that
  // end in 0: these are no point.
  bool Place(unsigned instance, double* matrix) const {
    if (stride == MatrixSize) {
      for (unsigned i = 0; i < 16; ++i)
        if (i % 4 != 3) matrix[i] = Get<float>(instance, i);
      return true;
    }
    if (stride == HomogeneousSize && Get<float>(instance, 3) == 0) return false;
    for (unsigned axis = 0; axis < 3; ++axis) matrix[12 + axis] = Get<float>(instance, axis);
    return true;
  }
  bool Place(unsigned instance, QOR4x4Matrix& matrix) const {
    double elements[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    if (!Place(instance, elements)) return false;
    matrix.SetElements(elements);
    return true;
  }
};
