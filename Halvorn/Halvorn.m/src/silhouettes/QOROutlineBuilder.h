#pragma once

#include <cstddef>
#include <vector>

#include "System/QORExport.h"
#include "System/QORHolder.h"
#include "silhouettes/QOROutlineTable.h"
#include "silhouettes/QOROutlineView.h"

class QOR3DLineGP;
class QOR3DViewpoint;
class QORRender;
struct QORViz3DFaceView;

// Finds the silhouette of a tessellated rep: the edges where a triangle that faces the viewer meets one that
// faces away and, unless that is switched off, those with one triangle only. Neighbours whose corners run in
// opposite directions face as if one of them were turned over. A triangle without area neither faces nor
// hides anything: its neighbours meet across it.
//
// For each view: SetViewingParameters, AddTesselation for each face, ComputeOutlines, GetOutlines. The first
// view builds a table of edges. As long as the same faces come in the same order, later ones only look which
// way the triangles face; the first face that differs makes a new table.
class QOR_EXPORT QOROutlineBuilder {
 public:
  QOROutlineBuilder();
  QOROutlineBuilder(const QOROutlineBuilder&) = delete;
  QOROutlineBuilder& operator=(const QOROutlineBuilder&) = delete;
  virtual ~QOROutlineBuilder();

  // In the frame of the vertices. The eye counts in perspective, the direction otherwise.
  void SetViewingParameters(const float eye[3], const float sight[3], int perspective);
  // What the render looks through, with its scale of tolerances.
  void SetView(QORRender& render, const QOR3DViewpoint& viewpoint);
  void SetToleranceScale(float scale) { _toleranceScale = scale; }
  void SetBoundaryBarMode(char on) { _showsBoundary = on != 0; }

  // Triangles with an index beyond the vertices, or a vertex that isn't finite, are left out. The tag comes
  // back with the segments.
  void AddTesselation(const float* vertices, unsigned vertexCount, const QORViz3DFaceView& face,
                      const void* tag);
  // The same with indices that are places in the array of floats. Strips and fans lie back to back.
  void AddTesselation(const float* vertices, const int* triangles, int triangleCount, const int* strips,
                      const int* stripLengths, int stripCount, const int* fans, const int* fanLengths,
                      int fanCount, const void* tag);
  // Whether there were any in this view. Without them the outlines of the last one are computed again.
  bool HasFaces() const { return _nextFace != 0; }
  virtual void ComputeOutlines();

  // Six floats and the tags of the two faces for each segment; the second is null at a free edge. They are
  // the builder's, until it computes or clears outlines again.
  void GetOutlines(const float*& points, int& count, const void* const*& tags) const;
  // In the current attributes.
  void DrawOutlines(QORRender& render) const;
  // All segments, maybe in the order of chains, along which dashes run on. Null without any.
  QORHolder<QOR3DLineGP> MakeOutlines(bool asChains) const;
  void ClearOutlines();
  // After an edit of the shape. The edges stay, for the case that triangles meet as before.
  void DropFaces();
  // Frees the table of edges.
  void ClearOutlinesTables();

 protected:
  // From the eye to the point, of any length.
  void SightVector(const float point[3], float sight[3]) const;
  // Not normalised.
  static void TriangleNormalDirection(const float a[3], const float b[3], const float c[3], float normal[3]);
  // Whether the viewer sees the front of what has this normal at the point.
  bool IsFront(const float point[3], const float normal[3]) const;
  void AddSegment(const float a[3], const float b[3], const void* tagA = nullptr, const void* tagB = nullptr);

 private:
  bool TakeOtherTable(auto turnFace);
  std::vector<float> GetChains() const;

  QOROutlineView _view;
  bool _showsBoundary = true;
  float _toleranceScale = 1;

  QOROutlineTable _table;
  // Of a rep that is seen at several levels of detail; the last one used comes first.
  std::vector<QOROutlineTable> _otherTables;
  size_t _nextFace = 0;  // the one that AddTesselation gets next in this view

  std::vector<float> _segments;
  std::vector<const void*> _tags;
};
