#pragma once

#include "drawables/vExtIDrawable.h"

// Shows a construction plane as a filled rectangle with its border, its label and a mark that tells its
// orientation; in a wire frame as the border alone. Label and mark need the font of the graphics driver.
class QOR_EXPORT vImplDrawable_QOR3DReferencePlaneRep final : public vExtIDrawable {
 public:
  // With the environment variable VisuRefPlaneForceVolatile, symbols in wire frame are not.
  HRESULT IsCompilable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                       vDrawableData*& data) override;
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
};
