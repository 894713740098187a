/*
 * Passes a pick on to the host's connect tool, along with the algorithm itself, and by default
 * allows every pick and leaves its coordinates unchanged.
 */
#include "picking/QOREPickingAlgo.h"

#include "base/HalvornToVisuFConnectTool.h"

QOREPickingAlgo::~QOREPickingAlgo() = default;

short QOREPickingAlgo::IsPickingPossible() {
  return 1;
}

void QOREPickingAlgo::ComputePickingCoords(float x, float y, float& pickX, float& pickY) {
  pickX = x;
  pickY = y;
}

void QOREPickingAlgo::Picking(float x, float y, QORRender* render, QORRepPath* path,
                              list<QORViewpoint>& viewpoints, int first, int second) {
  HalvornToVisuFConnectTool::Picking(this, x, y, render, path, viewpoints, first, second);
}
