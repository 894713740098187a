#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

class QORJSONObject;
class QORJSONParser;
class QORLineShapePolylines;
class QORLineShapeTriangles;

// What a segment of a line pattern shows: polylines or triangles. Vertices have three coordinates. Shapes
// copy the arrays that they are given. An empty one equals none, and can be written but not read. A failed
// read changes nothing.
class QOR_EXPORT QORLineShape {
 public:
  virtual ~QORLineShape() = default;

  virtual const QORLineShapePolylines* SafeCastToQORLineShapePolylines() const { return nullptr; }
  virtual const QORLineShapeTriangles* SafeCastToQORLineShapeTriangles() const { return nullptr; }
  virtual size_t GetHash() const { return 0; }

  // Adds itself as a member; reads such a member.
  virtual HRESULT Stream(QORJSONObject&, float /*version*/) const { return S_OK; }
  virtual HRESULT UnStream(const QORJSONParser&, uint32_t /*token*/, float /*version*/) { return S_OK; }
};

class QOR_EXPORT QORLineShapePolylines : public QORLineShape {
 public:
  static constexpr char MemberName[] = "LineShapePolylines";

  QORLineShapePolylines() = default;
  QORLineShapePolylines(uint32_t count, const uint32_t* vertexCounts, const float* vertices) {
    SetPolylinesAndVertices(count, vertexCounts, vertices);
  }

  // Empty when an array is missing.
  HRESULT SetPolylinesAndVertices(uint32_t count, const uint32_t* vertexCounts, const float* vertices);
  void GetReadOnly(uint32_t& count, const uint32_t*& vertexCounts, const float*& vertices) const;
  bool IsEmpty() const { return _vertices.empty(); }
  bool IsEqual(const QORLineShapePolylines& other) const;

  const QORLineShapePolylines* SafeCastToQORLineShapePolylines() const override { return this; }
  size_t GetHash() const override;
  HRESULT Stream(QORJSONObject& parent, float version) const override;
  HRESULT UnStream(const QORJSONParser& parser, uint32_t token, float version) override;

 private:
  std::vector<uint32_t> _vertexCounts;
  std::vector<float> _vertices;
};

class QOR_EXPORT QORLineShapeTriangles : public QORLineShape {
 public:
  static constexpr char MemberName[] = "LineShapeTriangles";

  QORLineShapeTriangles() = default;
  QORLineShapeTriangles(const uint32_t* indices, uint32_t count, const float* vertices,
                        uint32_t vertexCount) {
    SetTrianglesAndVertices(indices, count, vertices, vertexCount);
  }

  // An array with the count 0 stays as it is. E_FAIL, and no change, for an index beyond the vertices.
  HRESULT SetTrianglesAndVertices(const uint32_t* indices, uint32_t count, const float* vertices,
                                  uint32_t vertexCount);
  void GetReadOnly(const uint32_t*& indices, uint32_t& count, const float*& vertices,
                   uint32_t& vertexCount) const;
  bool IsEmpty() const { return _indices.empty() || _vertices.empty(); }
  bool IsEqual(const QORLineShapeTriangles& other) const;

  const QORLineShapeTriangles* SafeCastToQORLineShapeTriangles() const override { return this; }
  size_t GetHash() const override;
  HRESULT Stream(QORJSONObject& parent, float version) const override;
  HRESULT UnStream(const QORJSONParser& parser, uint32_t token, float version) override;

 private:
  std::vector<uint32_t> _indices;
  std::vector<float> _vertices;
};
