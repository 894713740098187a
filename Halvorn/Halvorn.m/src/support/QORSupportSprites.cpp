/*
 * Keeps the switches of a support's sprites and the mark that their maps are stale, and hands
 * these down to the slaves through TellSlaves. Activation and readiness depend on rectangular
 * textures, while forced states are counted so that requests can nest. CheckSprites turns
 * staleness into cleared marks on the viewpoints, and AreSpritesUpToDate reads both the support's
 * state and those marks.
 */
#include "support/QORSupportSprites.h"

#include "drawing/QORGraphicsDriver.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// One end of a pair of calls that nest; an end without a beginning is ignored.
void Nest(unsigned& depth, int begin) {
  if (begin)
    ++depth;
  else if (depth > 0)
    --depth;
}

}  // namespace

// They need a driver with rectangular textures.

void QORSupportSprites::ActivateSprites(int on) {
  // An unchanged value stops here, so the slaves are not told again.
  if (on == _activated || !GetTextureRectangleAbilityFlag()) return;
  _activated = on;
  _support.TellSlaves(&QORSupportSprites::ActivateSprites, on);
}

void QORSupportSprites::SetStayReadyForSpriteFlag(short on) {
  if (on == _stayReady || !GetTextureRectangleAbilityFlag()) return;
  _stayReady = on;
  _support.TellSlaves(&QORSupportSprites::SetStayReadyForSpriteFlag, on);
  _support.SetUpdatePassAlgoFlag(1);
}

void QORSupportSprites::ForceSpritesActivation(int on) {
  Nest(_forcedActivations, on);
  _support.TellSlaves(&QORSupportSprites::ForceSpritesActivation, on);
}

void QORSupportSprites::ForceSpritesGeneration(int on) {
  Nest(_forcedGenerations, on);
  _support.TellSlaves(&QORSupportSprites::ForceSpritesGeneration, on);
}

void QORSupportSprites::ForceSpritesDeactivation(int on) {
  Nest(_forcedDeactivations, on);
  _support.TellSlaves(&QORSupportSprites::ForceSpritesDeactivation, on);
}

void QORSupportSprites::SetUpdateSpritesMapsFlag(short flag) {
  _updateMaps = flag;
  _support.TellSlaves(&QORSupportSprites::SetUpdateSpritesMapsFlag, flag);
}

bool QORSupportSprites::AreStale() const {
  return _updateMaps || !_support.GetLetter().GetUpToDateFlag(QORSupportUpdateWatcher::Sprites);
}

int QORSupportSprites::AreSpritesUpToDate() const {
  if (!AreSpritesActivated() || !GetStayReadyForSpriteFlag() || AreStale()) return 0;
  for (QORViewpoint* const viewpoint : _support.GetListOfViewpoint()) {
    // Only main viewpoints count here, and an animated one is out of date whatever its mark says.
    if (QOR3DViewpoint::AsMain(viewpoint) && (viewpoint->IsAnimated() || !viewpoint->GetSpriteUpToDateFlag()))
      return 0;
  }
  return 1;
}

void QORSupportSprites::CheckSprites(bool force) {
  // Stale maps act like force and clear the mark of each viewpoint; otherwise only animated ones
  // lose it.
  force |= AreStale();
  for (QORViewpoint* const viewpoint : _support.GetListOfViewpoint()) {
    if (force || viewpoint->IsAnimated()) viewpoint->SetSpriteUpToDateFlag(0);
  }
}
