#pragma once

#include "System/QORSysTypes.h"

class QORSupport;

// Part of a support's letter: sprites, the pictures that stand for what does not change between frames. The
// forcing calls nest.
class QOR_EXPORT QORSupportSprites {
 public:
  void ActivateSprites(int on);
  int AreSpritesActivated() const { return _forcedDeactivations == 0; }
  void ForceSpritesActivation(int on);
  void ForceSpritesGeneration(int on);
  void ForceSpritesDeactivation(int on);
  bool IsSpritesActivationForced() const { return _forcedActivations != 0; }
  void SetStayReadyForSpriteFlag(short on);
  int GetStayReadyForSpriteFlag() const { return _forcedGenerations ? 1 : _stayReady; }
  void SetUpdateSpritesMapsFlag(short flag);
  int GetUpdateSpritesMapsFlag() const { return _updateMaps; }
  int AreSpritesUpToDate() const;
  // Tells the viewpoints whose sprites are stale, or with `force` all.
  void CheckSprites(bool force);

 protected:
  explicit QORSupportSprites(QORSupport& support) : _support(support) {}

 private:
  bool AreStale() const;

  QORSupport& _support;
  int _activated = 0;
  int _stayReady = 0;
  int _updateMaps = 0;
  unsigned _forcedActivations = 0;
  unsigned _forcedGenerations = 0;
  unsigned _forcedDeactivations = 0;
};
