#pragma once

#include <span>
#include <unordered_set>
#include <vector>

#include "SoftCuts.h"
#include "filters/QORCuts.h"
#include "filters/QORVisHLRClippingVolume.h"
#include "filters/VisClipPlaneDesc.h"
#include "render/QORCutReceiver.h"
#include "silhouettes/QOROutlineBuilder.h"

// Finds which pieces of the lines and outlines of reps can be seen. All faces come first, into a depth
// picture twice as fine as the one that the lines are for; then the lines are followed over it, pixel by
// pixel. Reps of any class draw themselves into this render, and each primitive is read as a surface or as a
// line. Several may share a picture, each on a thread of its own, while none of them gets volumes and their
// faces are taken.
class SoftHiddenLines : public QORCutReceiver<SoftHiddenLines, QORRepRender> {
 public:
  using Volumes = std::span<const QORHandler<QORVisHLRClippingVolume>>;
  struct Piece {
    QORGraphicAttributeSet look;
    int kind;                   // a QORLineKind
    std::vector<float> points;  // in the frame of the viewpoint, from the origin of the lines on
  };

  // The size of the picture that the lines are for, in pixels.
  struct Screen {
    float width, height, pixelRatio;
  };
  // Makes a depth picture ready for what the viewpoint shows, which may fill a part of the screen.
  static void Prepare(SoftRaster& picture, const QOR3DViewpoint& viewpoint, const Screen& screen);
  SoftHiddenLines(SoftRaster& picture, QOR3DViewpoint& viewpoint, const Screen& screen,
                  const QORMathPoint& origin);
  ~SoftHiddenLines() override;
  void SetTaker(SoftGeometry::Taker* taker) { _geometry.SetTaker(taker); }

  // Those of the last rep stay in force, also for the picture, until the next one or this.
  void SetVolumes(Volumes volumes);
  // True only when the faces so far hide the whole rep: a quick look that spares most parts of a large model
  // all else. Wrong where volumes cut.
  bool IsHidden(const QOR3DRep& rep, const QOR4x4Matrix& position);
  void AddFaces(QORRep& rep, const QOR4x4Matrix& position, Volumes volumes);
  // They are gone with the next call.
  std::vector<Piece>& FindLines(QORRep& rep, const QOR4x4Matrix& position, Volumes volumes);
  // Whether the last rep had anything that could be read.
  bool HasRead() const { return _hasRead; }

  // What the filters that stand for volumes tell.
  void AddClippingPlanes(float* planes) override;
  void RemoveClippingPlanes(float* planes) override;
  void DrawScissor(float* polygons, const QORGraphicAttributeSet& attributes) override;
  void EndDrawScissor() override { _cuts.PopPolygons(); }
  using QORRepRender::IsToSmall;
  int IsToSmall(const QOR3DBoundingSphere&) override { return 0; }
  // Inner smooth edges show themselves only where hidden lines are removed.
  using QORRepRender::IsAKindOf;
  int IsAKindOf(const char* className) const override;

  void Draw3DFace(QOR3DFaceGP& gp) override;
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override;
  void DrawQORViz3DFace(QORViz3DFace* face) override;
  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void Draw3DEdge(QOR3DEdgeGP& gp) override;
  void DrawQORViz3DEdge(QORViz3DEdge* edge) override;
  void Draw3DIndexedLine(QOR3DIndexedLineGP& gp) override;
  void Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp) override;
  void DrawQORViz3DLine(QORViz3DLine* line) override;
  void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag) override;

 private:
  // A vertex in pixels, before the division by w, and in the frame of the viewpoint.
  struct Vertex {
    double picture[4];
    QORMathPoint point;
  };

  friend QORCutReceiver;
  template <class Letter>
  void BeginCut(Letter* letter);
  void EndCut(const void* letter);
  void Read(QORRep& rep, const QOR4x4Matrix& position, Volumes volumes, int viewMode);
  void AddFace(const QORVizVertexBuffer* buffer, const QORViz3DFace* face);
  void AddTube(auto& gp);
  void FollowEdge(const QORViz3DEdge& edge, const QORVizVertexBuffer* buffer);
  void FollowOutlines();
  template <class GetPoint>
  void Follow(int count, int kind, GetPoint getPoint);
  Vertex Project(const float* point) const;
  bool Clip(const Vertex& a, const Vertex& b, double& from, double& to) const;
  void Follow(const Vertex& a, const Vertex& b);
  void Extend(const QORMathPoint& point);
  void EndPiece();

  SoftRaster& _raster;
  SoftGeometry _geometry{_raster};
  SoftCuts _cuts{_raster, _geometry};
  QOR3DViewpoint& _viewedFrom;
  const QORMathPoint _origin;
  std::vector<QORHandler<QORVisHLRClippingVolume>> _volumes;
  std::vector<QORHolder<QORVisFilter>> _volumeFilters;
  std::vector<VisClipPlaneDesc> _planes;
  QORCuts _lineCuts;  // all but planes and scissors, which the picture has

  bool _followsLines = false;
  // Where the surface turns away it hides its own outline, but not the pixel beside that.
  bool _followsOutlines = false;
  bool _hasRead = false;
  QOR4x4Matrix _position;
  std::vector<Piece> _pieces;
  std::vector<float> _piece;  // the one at hand; empty while the line is hidden
  double _pieceLength = 0;    // in pixels of the depth picture
  bool _isWhole = false;      // nothing of the line was hidden yet

  // One builder keeps its table as long as the same rep comes again.
  QOROutlineBuilder _outlines;
  std::unordered_set<uint64_t> _segments;  // of the lines, which outlines don't repeat
  QORGraphicAttributeSet _lineLook;        // of the last one
};
