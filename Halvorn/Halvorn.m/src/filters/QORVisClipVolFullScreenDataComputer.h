/*
 * Stores corners, triangles and plane lists in three arrays that refer to each other by index: a
 * triangle names three vertices and one list, and a list may serve several triangles. The arrays
 * are filled by the constructor or by InitFromBuffer; the public methods only read them, mostly
 * through pairs of pointer and count.
 */
#pragma once

#include <array>
#include <vector>

#include "Math/QORMathPoint.h"
#include "filters/QORVisClippingVolumesDataComputer.h"

// Clipping volumes as one view sees them: triangles of the screen, each with the planes that lie behind it.
// An optional library makes them.
class QOR_EXPORT QORVisClipVolFullScreenDataComputer : public QORVisClippingVolumesDataComputer {
 public:
  // Saved and loaded as raw memory, so its layout of four words is part of the saved form.
  struct ProjTriangle {
    uint32_t indices[3];
    uint32_t planesList;
  };
  using PlanesList = std::vector<std::array<float, 4>>;

  QORVisClipVolFullScreenDataComputer() = default;
  QORVisClipVolFullScreenDataComputer(std::vector<QORMathPoint2Df> vertices,
                                      std::vector<ProjTriangle> triangles,
                                      std::vector<PlanesList> planesLists);

  // May be null when there are none, so go by the count.
  const QORMathPoint2Df* GetVertices() const { return _vertices.data(); }
  uint32_t GetVerticesCount() const { return static_cast<uint32_t>(_vertices.size()); }
  const ProjTriangle* GetTriangles() const { return _triangles.data(); }
  uint32_t GetTrianglesCount() const { return static_cast<uint32_t>(_triangles.size()); }
  const PlanesList* GetPlanesLists() const { return _planesLists.data(); }
  uint32_t GetPlanesListsCount() const { return static_cast<uint32_t>(_planesLists.size()); }
  // Counts a list once, however many triangles name it.
  uint32_t GetTotalPlanesCount() const;

  const QORVisClipVolFullScreenDataComputer* GetFullScreen() const override { return this; }
  uint32_t GetRequiredBufferSizeForSave() const override;
  unsigned char* SaveToBuffer(unsigned char* out) const override;

 protected:
  bool InitFromBuffer(uint32_t version, const unsigned char* data, uint32_t size) override;
  uint32_t ComputeCheckValue(uint32_t mode) const override;
  EType GetType() const override { return FullScreenType; }

 private:
  std::vector<QORMathPoint2Df> _vertices;
  std::vector<ProjTriangle> _triangles;
  std::vector<PlanesList> _planesLists;
};
