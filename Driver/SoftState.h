#pragma once

#include "SoftLook.h"
#include "SoftShading.h"
#include "graph/QORVizElementType.h"

class SoftGeometry;

// The first stage: from the kind of the elements and their look it sets how the raster treats their pixels,
// and how the geometry and the shading colour them.
class SoftState {
 public:
  SoftState(SoftRaster& raster, SoftGeometry& geometry, SoftLighting& lighting)
      : _raster(raster), _geometry(geometry), _shading(raster, geometry, lighting) {}

  // Transparent elements show only at the end. The look has to be set anew.
  void BeginElements(QORVizElementType type);
  void EndElements();
  void SetLook(const SoftLook& look);
  // Its transparent faces hide lines, too.
  void SetLineDrawing(bool on) { _isLineDrawing = on; }
  static void SetLineColor(const SoftLook& look, QORVizElementType type, SoftGeometry& geometry);

  // Dialogs blend and texts may test depths, whatever their kind says.
  void SetDialog(bool on);
  void ForceDepthTest(bool on);
  // By which faces are pushed back further.
  void SetFaceSteps(int steps);

  SoftShading& GetShading() { return _shading; }

 private:
  void SetPixelState();
  // As the raster treats it.
  QORVizElementType GetPixelType() const {
    return _isLineDrawing && _type == QORVizTransparentElements ? QORVizVolumes : _type;
  }

  SoftRaster& _raster;
  SoftGeometry& _geometry;
  SoftShading _shading;
  QORVizElementType _type{};
  int _faceSteps = 0;
  bool _forcesDepthTest = false;
  bool _isDialog = false;
  bool _isLineDrawing = false;
  bool _mayFacesWait = true;  // of the types before
};
