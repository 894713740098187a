#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "System/QORExport.h"

// A vertex and the border of the triangles around it, which share that vertex: each two neighbours on the
// border make one.
class QORTFANTriangleFan {
 public:
  explicit QORTFANTriangleFan(uint32_t centralVertex) : _vertices{centralVertex} {}

  uint32_t GetCentralVertex() const { return _vertices[0]; }
  uint32_t GetNbVertices() const { return static_cast<uint32_t>(_vertices.size()); }
  uint32_t GetDegree() const { return GetNbVertices() - 2; }
  uint32_t operator[](uint32_t i) const { return _vertices[i]; }
  // The central one first.
  void SetVertices(std::vector<uint32_t> vertices) { _vertices = std::move(vertices); }
  void PushVertexBack(uint32_t vertex) { _vertices.push_back(vertex); }
  void PushVertexFront(uint32_t vertex) { _vertices.insert(_vertices.begin() + 1, vertex); }

 private:
  std::vector<uint32_t> _vertices;
};

// Other configurations have a place in streams, but nobody makes them.
enum QORTFANConfigId : uint8_t { QORTFANNoConfig = 0, QORTFANExplicitConfig = 10 };

// One fan as it is stored: for each vertex of the border a byte, 0 for a new vertex and 1 for a known one,
// and for each known one its number less that of the central vertex.
class QORTFANConfiguration {
 public:
  using Bytes = std::vector<uint8_t>;
  using Values = std::vector<int32_t>;

  QORTFANConfiguration(QORTFANConfigId id, uint32_t degree, Bytes bytes, Values values)
      : _id(id), _degree(degree), _bytes(std::move(bytes)), _values(std::move(values)) {}

  QORTFANConfigId GetId() const { return _id; }
  // The number of triangles.
  uint32_t GetDegree() const { return _degree; }
  const Bytes& GetBytes() const { return _bytes; }
  const Values& GetValues() const { return _values; }

 private:
  QORTFANConfigId _id;
  uint32_t _degree;
  Bytes _bytes;
  Values _values;
};

// The fans of one vertex.
class QORTFANConnectivityElement {
 public:
  void AddTFANConfiguration(QORTFANConfiguration configuration) {
    _configurations.push_back(std::move(configuration));
  }
  const std::vector<QORTFANConfiguration>& GetConfigurations() const { return _configurations; }

 private:
  std::vector<QORTFANConfiguration> _configurations;
};

// A mesh of triangles as fans: one element for each vertex, in the order of the vertices.
class QORTFANCompressedMesh {
 public:
  // Three floats each.
  void SetVertices(std::vector<float> vertices) { _vertices = std::move(vertices); }
  const std::vector<float>& GetVertices() const { return _vertices; }
  uint32_t GetNbVertices() const { return static_cast<uint32_t>(_vertices.size() / 3); }
  void SetNormals(std::vector<float> normals) { _normals = std::move(normals); }
  const std::vector<float>& GetNormals() const { return _normals; }

  void AddConnectivityElement(QORTFANConnectivityElement element) {
    for (const QORTFANConfiguration& fan : element.GetConfigurations()) _triangleCount += fan.GetDegree();
    _elements.push_back(std::move(element));
  }
  const std::vector<QORTFANConnectivityElement>& GetConnectivityElements() const { return _elements; }
  uint64_t GetNbTriangles() const { return _triangleCount; }

  // How wide the numbers of connectivity are stored; differences of vertex numbers wrap around at this width.
  static constexpr int GetFieldWidth(uint32_t vertexCount) {
    return vertexCount < 1 << 8 ? 8 : vertexCount < 1 << 16 ? 16 : 32;
  }

 private:
  std::vector<float> _vertices;
  std::vector<float> _normals;
  std::vector<QORTFANConnectivityElement> _elements;
  uint64_t _triangleCount = 0;
};
