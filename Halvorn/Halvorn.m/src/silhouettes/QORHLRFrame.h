#pragma once

#include "System/list.h"

class QOR3DViewpoint;
class QORHLRCullingRender;
class QORHLRPlaneView;
class QORHLRVisuOutputMaker;
class QORSupport;
class QORViewpoint;

// The culling pass of a frame that shows its main 3D viewpoints as drawings with hidden lines removed. What
// is computed joins the display lists of its viewpoint, so that the drawing pass needs to know nothing of it.
// This object holds what these lists refer to, and must outlive that pass.
class QORHLRFrame {
 public:
  explicit QORHLRFrame(QORSupport& support) : _support(support) {}
  QORHLRFrame(const QORHLRFrame&) = delete;
  QORHLRFrame& operator=(const QORHLRFrame&) = delete;
  ~QORHLRFrame();

  // Where no library computes hidden lines, all edges are shown.
  void Cull(list<QORViewpoint>& viewpoints);

 private:
  void CullPlainly(list<QORViewpoint>& viewpoints, int viewMode);
  void CullWithout(QORHLRCullingRender& render, QORHLRVisuOutputMaker& maker, QORHLRPlaneView& planeView,
                   QOR3DViewpoint& viewpoint);

  QORSupport& _support;
  list<QORViewpoint> _results;  // each shows the lines of one viewpoint
};
