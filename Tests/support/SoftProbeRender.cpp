/*
 * Draws the faces of a scene into a raster in software. DrawScene prepares the viewpoint and
 * starts the base class's drawing; the foreground functions keep the current color in _color, and
 * Draw3DFace uses it for the face it gets. Pixels end up in _raster through _geometry.
 */
#include "support/SoftProbeRender.h"

#include <algorithm>

#include "System/list.h"
#include "geometry/QOR4x4Matrix.h"
#include "mesh/QORViz3DFace.h"
#include "primitives/QOR3DFaceGP.h"
#include "support/QORColorMap.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

// The raster takes its size from what the base class has set up, and _geometry is tied to that
// raster.
SoftProbeRender::SoftProbeRender(const QORSupport& support)
    : QORRepRender(support),
      _raster(static_cast<int>(_width), static_cast<int>(_height)),
      _geometry(_raster) {}

void SoftProbeRender::DrawScene(QOR3DViewpoint& viewpoint) {
  // Near and far planes and the viewport are set before Draw, since Draw3DFace computes its
  // projection from this viewpoint.
  viewpoint.SetNearFar(_width, _height, _mmInSupportUnit);
  viewpoint.CreateViewport(_width, _height, _mmInSupportUnit, _pixelRatioWH);
  list<QORViewpoint> viewpoints;
  viewpoints.AppendItem(&viewpoint);
  Draw(viewpoints, 0, 0);
}

void SoftProbeRender::SetForeground(const int& index) {
  GetQORColorMap()->GetColor(index, &_color[0], &_color[1], &_color[2]);
}

void SoftProbeRender::SetForegroundRGBA(int rgba) {
  // Red is the top byte, and the lowest one is ignored: 0xFF8000FF gives 1, about 0.5, and 0. The
  // mask also drops the sign bits that the shift of a negative number brings in.
  for (int i = 0; i < 3; ++i) _color[i] = static_cast<float>(rgba >> (24 - 8 * i) & 0xFF) / 255;
}

void SoftProbeRender::Draw3DFace(QOR3DFaceGP& gp) {
  QOR3DViewpoint& viewpoint = *Get3DViewpoint();
  QOR4x4Matrix projection;
  viewpoint.ComputeProjectionMatrix(_width, _height, _pixelRatioWH, projection);
  _geometry.SetView(SoftMatrix(viewpoint.GetInverseMatrix()), SoftMatrix(projection),
                    {0, 0, _raster.GetWidth(), _raster.GetHeight()});

  float light[3];
  GetSupport()->GetGlobalAmbientLight(&light[0], &light[1], &light[2]);
  SoftSurface surface;
  for (int i = 0; i < 3; ++i) {
    // Ambient and diffuse share the color out: 0.8 under an ambient light of 0.25 gives 0.2 and
    // 0.6, so a fully lit face reaches 0.8 again.
    surface.ambient[i] = _color[i] * light[i];
    surface.diffuse[i] = _color[i] * (1 - light[i]);
  }
  _geometry.SetSurface(surface);
  int owned;
  QORViz3DFaceView view;
  // A primitive that offers no view of its data is left out of the picture.
  if (gp.GetVizPrimitive(owned)->GetView(view)) _geometry.DrawFace(*gp.GetVertexBuffer(), view);
}
