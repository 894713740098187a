#include "SoftState.h"

#include <utility>

#include "SoftGeometry.h"
#include "SoftSlope.h"

namespace {

// How the elements of a type meet what is already there.
struct PixelState {
  SoftRaster::DepthTest test;
  bool writesDepth;
  bool isLit;
  bool blends;
};

PixelState GetPixelState(int type) {
  using Test = SoftRaster::DepthTest;
  switch (type) {
    case QORVizVolumes:
    case QORVizSkins:
    case QORVizAlphaTestedElements:
    case QORVizSparseElements:
    case QORVizHighlightedEdges:
    case QORVizFurtiveEdges:
      return {Test::Nearer, true, true, false};
    case QORVizTransparentElements:
      return {Test::Nearer, false, true, true};
    case QORVizOutlines:
    case QORVizEdges:
      return {Test::Nearer, true, false, false};
    case QORVizHiddenEdges:
      return {Test::Farther, false, false, false};
    case QORVizSmoothEdges:
      return {Test::Nearer, false, false, true};
    default:
      return {Test::None, false, type < QORViz2DElements, type >= QORViz2DElements};
  }
}

}  // namespace

void SoftState::BeginElements(QORVizElementType type) {
  _type = type;
  _mayFacesWait = true;
  SetPixelState();
  if (GetPixelType() == QORVizTransparentElements)
    _raster.BeginLayers();
  else if (GetPixelState(GetPixelType()).writesDepth)
    _raster.BeginMixedLayers();
}

// Rims of texts among opaque faces wait for the clear ones that may lie behind them.
void SoftState::EndElements() {
  if (_type >= QORVizVolumes && _type < QORVizTransparentElements) return;
  if (GetPixelType() == QORVizTransparentElements || GetPixelState(GetPixelType()).writesDepth)
    _raster.EndLayers();
}

void SoftState::SetPixelState() {
  const PixelState state = GetPixelState(GetPixelType());
  _raster.SetDepthTest(_forcesDepthTest ? SoftRaster::DepthTest::Nearer : state.test, state.writesDepth);
  _raster.SetBlend(state.blends || _isDialog);
  _raster.SetFaceOffset(_faceSteps);
}

void SoftState::SetDialog(bool on) {
  _isDialog = on;
  SetPixelState();
}

void SoftState::ForceDepthTest(bool on) {
  _forcesDepthTest = on;
  SetPixelState();
}

void SoftState::SetFaceSteps(int steps) {
  _faceSteps = steps;
  SetPixelState();
}

void SoftState::SetLook(const SoftLook& look) {
  _shading.SetLook(look, _type, GetPixelState(_type).isLit);
  _geometry.SetBackFacesHidden(
      _shading.HidesBackFaces().value_or(look.hidesBackFaces && _type == QORVizVolumes));
  _geometry.SetOfSolid(look.attributes.GetType() == QORTypeVolume);
  _geometry.SetLeavesRims(look.leavesRims);
  SetLineColor(look, _type, _geometry);
  // What shows once more covers what it repeats, however corners were rounded or lines cross there, but not
  // the lines on marked faces. Highlighted faces that show only once lie as deep as those beside them, or
  // they would come before these along their rims.
  constexpr float MarkedFace = SoftSlope::Tolerance / 4, MarkedLine = 2 * SoftSlope::Tolerance,
                  BeforeLines = 2 * MarkedLine;  // which have no rim
  _geometry.SetFacesNearer(look.leavesRims ? BeforeLines : look.isOnPath ? MarkedFace : 0);
  SoftRaster::LineStyle style = look.lineStyle;
  style.nearer = look.isHighlighted || look.isOnPath ? MarkedLine : 0;
  style.isOutline = _type == QORVizOutlines;
  // They look at the faces around them, and so do wide marks; hidden lines look at each other.
  const bool isHidden = _type == QORVizHiddenEdges,
             looksAround = style.isOutline || isHidden || (style.nearer != 0 && style.IsWide());
  if (looksAround && std::exchange(_mayFacesWait, false))
    isHidden ? _raster.BeginHiddenLines() : _raster.BeginOutlines();
  _geometry.SetLineStyle(style);
}

void SoftState::SetLineColor(const SoftLook& look, QORVizElementType type, SoftGeometry& geometry) {
  const bool isOpaque = look.hasOpaqueLines && type < QORViz2DElements;
  geometry.SetLineColor(look.GetColor() | (isOpaque ? SoftColor::Opaque : 0));
}
