#pragma once

#include <cstdint>

#include "System/QORSysTypes.h"
#include "graph/QORRepWeakRef.h"
#include "textures/IVisTexturePtr.h"

class QORMathPointf;
class VisPrimitiveGroupRep;

// Shows boxes in place of large data that isn't loaded, all of them with one draw: a unit cube has an
// instance for each, which the effect "LdhBoxImpostor" places by a texture and hides by a bit. The host puts
// the bag into its scene and feeds the boxes. They show where materials do: with QORViewMaterials among the
// view modes.
class QOR_EXPORT QORKdopImpostorRepManager {
 public:
  QORKdopImpostorRepManager() = default;
  QORKdopImpostorRepManager(const QORKdopImpostorRepManager&) = delete;
  QORKdopImpostorRepManager& operator=(const QORKdopImpostorRepManager&) = delete;
  ~QORKdopImpostorRepManager();

  // Makes the rep, without boxes, and the bag above it. The manager lets go of those it had.
  HRESULT CreateRep(float red, float green, float blue, float alpha);
  // Null before CreateRep, and once the host destroyed them.
  QORRep* GetRep() const { return _rep.GiveRep(); }
  QORRep* GetBag() const { return _bag.GiveRep(); }

  // Six floats and one bit a box: its lowest corner, then its highest. The bits are read in whole blocks of
  // 128. E_INVALIDARG without a rep, and for more boxes than a texture has room for.
  HRESULT UpdateGeometry(uint64_t count, const float* geometry, const uint32_t* visibility);
  // For as many boxes as before; null hides them all.
  HRESULT UpdateVisibilityOnly(const uint32_t* visibility);

  // One box as a rep of its own, between two opposite corners.
  static HRESULT CreateCuboid(const QORMathPointf& corner, const QORMathPointf& opposite, float red,
                              float green, float blue, float alpha, QORRep*& rep);

 private:
  VisPrimitiveGroupRep* GetGroup() const;
  void ReleaseReps();

  // The manager has the references of their creation.
  QORRep_WR _rep;
  QORRep_WR _bag;
  IVisTexturePtr _geometry;
};
