#pragma once

#include <cstddef>
#include <cstdint>

#include "System/QORExport.h"

// Sweeps a flat profile, which lies around the first point of a path, along that path. The ring is turned at
// each joint by just the bend of the path, so the tube doesn't twist, and keeps its width. The mesh has a
// ring of points for each point of the path; with caps, copies of the first and the last ring follow.
class QOR_EXPORT VisStreamlineTubeBuilder {
 public:
  // A closed profile repeats its first point at the end; caps need one.
  VisStreamlineTubeBuilder(size_t profileCount, size_t pathCount, bool withCaps)
      : m_NbProfilePts(profileCount), m_NbPathPts(pathCount), m_WithCaps(withCaps) {}
  virtual ~VisStreamlineTubeBuilder() = default;

  // Three floats a point. The arrays stay the caller's and are read by Build.
  void SetProfilePoints(const float* ipProfilePts);
  void SetPathPoints(const float* ipPathPts);

  bool IsValidData() const;
  size_t NumTriPoints() const { return m_NbProfilePts * (m_NbPathPts + (m_WithCaps ? 2 : 0)); }
  size_t NumTriangles() const;

  // Writes position and normal, six floats, for each point and three indices for each triangle. A profile or
  // a path of one point gives nothing.
  void Build(float* opTubeVertices, uint32_t* opTubeIndices) const;
  // Gives each point of the mesh the record of its point of the path.
  void ReplicateData(const void* ipPathData, size_t iBytesToCopy, void* opTubeData) const;

 private:
  void WriteVertices(float* vertices) const;
  void WriteIndices(uint32_t* indices) const;

  size_t m_NbProfilePts, m_NbPathPts;
  const float* m_pProfilePts = nullptr;
  const float* m_pPathPts = nullptr;
  bool m_WithCaps;
};
