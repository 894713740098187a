#pragma once

#include <atomic>

#include "System/QOREventSubscriber.h"
#include "materials/QORMaterialNotification.h"

// Computes texture coordinates, 3 floats a vertex, from positions and normals (3 floats each) and, where
// there are any, the surface parameters of the vertices (2 floats each). Applications derive from it: it is
// enough to override the shortest form. This class projects along the side on which the vertices extend
// least, and brings the result to 0..1.
class QOR_EXPORT QORMappingOperator : public QOREventSubscriber {
  QORDeclareClass;

  virtual void ComputeTextureCoordinates(const float* vertices, int vertexCount, const float* normals,
                                         int normalCount, const int* triangles, int triangleCount,
                                         const int* strips, int stripCount, const int* stripLengths,
                                         const int* fans, int fanCount, const int* fanLengths,
                                         const float* uv, int uvCount, float* textures,
                                         const QORBaseUnknown* context) const;
  virtual void ComputeTextureCoordinates(const float* vertices, int vertexCount, const float* normals,
                                         int normalCount, const float* uv, int uvCount, float* textures,
                                         const QORBaseUnknown* context) const;
  virtual void ComputeTextureCoordinates(const float* vertices, int vertexCount, const float* normals,
                                         int normalCount, const float* uv, int uvCount,
                                         float* textures) const;
  virtual int NeedUVMesh() const;
  // For derived classes, when their parameters change: materials and applications that use the operator pass
  // it on.
  virtual void SendMaterialNotification(QORMaterialNotificationType type);
  // Another one for each operator, and after each notification.
  uint32_t GetState() const { return _state.number; }
  // Whether this process has ever had one.
  static bool IsInUse() { return _latestState.load(std::memory_order_relaxed) != 0; }
  unsigned short GetId() const { return _id; }

 protected:
  unsigned short _id = 0;

 private:
  struct QOR_EXPORT State {
    State();
    State(const State&) : State() {}
    State& operator=(const State&) { return number = State().number, *this; }
    uint32_t number;
  };
  static std::atomic<uint32_t> _latestState;
  State _state;
};
