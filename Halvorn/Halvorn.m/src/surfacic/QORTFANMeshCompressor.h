#pragma once

#include <vector>

#include "composites/QORCompConnectivity.h"
#include "composites/QORTFANCompressedMesh.h"

// Turns the triangles of a mesh into fans, and numbers its vertices anew in the order in which the fans meet
// them, so that most need no number at all. Triangles come back in another order, turned perhaps.
class QOR_EXPORT QORTFANMeshCompressor {
 public:
  using MeshPtr = QORCompositeTPtr<QORCompMesh>;

  // E_INVALIDARG for what is no mesh of triangles, or has corners without a vertex.
  HRESULT Compress(const MeshPtr& mesh, QORTFANCompressedMesh& compressed);
  // Which corner of the mesh each corner was that comes back.
  const std::vector<uint32_t>& GetCornerOrder() const { return _cornerOrder; }

 private:
  static constexpr uint32_t None = 0xFFFFFFFF;

  // As seen from its first corner.
  struct Triangle {
    uint32_t next, last, corner;
    bool isWritten = false;
  };

  uint32_t Number(uint32_t vertex);
  void CollectTriangles(uint32_t vertex);
  QORTFANConnectivityElement MakeFans(uint32_t vertex);
  QORTFANConfiguration MakeFan(uint32_t vertex, size_t first);

  QORCompositeTPtr<QORCompConnectivity> _connectivity;
  std::vector<uint32_t> _vertices;     // by their new number
  std::vector<uint32_t> _numbers;      // by vertex
  std::vector<bool> _isWritten;        // by triangle
  std::vector<Triangle> _triangles;    // around one vertex
  std::vector<uint32_t> _cornerOrder;  // three a triangle
};

class QOR_EXPORT QORTFANMeshUncompressor {
 public:
  // Replaces the content of the mesh, or makes one. A mesh stays as it was when the fans are damaged.
  static HRESULT Uncompress(const QORTFANCompressedMesh& compressed, QORCompositeTPtr<QORCompMesh>& mesh);
};
