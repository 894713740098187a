#pragma once

#include "drawables/vExtIDrawable.h"

// Shows the mesh of a shape as it is: its strips as faces, its polylines as edges.
class QOR_EXPORT vImplDrawable_QOR3DCanonicalRep final : public vExtIDrawable {
 public:
  // S_FALSE without draw information for a mesh without vertices.
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
};
