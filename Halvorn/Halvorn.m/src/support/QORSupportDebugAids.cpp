/*
 * Keeps what a driver is to show for debugging and asks the support for new work when a change
 * would be seen. Modes may call for new passes, while the texture filter and the BVH data call for
 * a new picture. The texture lists only store names and settings.
 */
#include "support/QORSupportDebugAids.h"

#include <algorithm>
#include <utility>

#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

void QORSupportDebugAids::AddDebugMode(l_QORSupportDebugMode mode) {
  if (GetDebugModeFlag(mode)) return;
  _modes.push_back(mode);
  InvalidateIfShown(mode);
}

void QORSupportDebugAids::RemoveDebugMode(l_QORSupportDebugMode mode) {
  // A mode that was not in the list still reaches the invalidation below.
  std::erase(_modes, mode);
  InvalidateIfShown(mode);
}

void QORSupportDebugAids::InvalidateIfShown(l_QORSupportDebugMode mode) {
  const bool hasOwnPass = mode == DebugSprites || (mode >= 2 && mode <= 4);
  if (hasOwnPass) _support.SetUpdatePassAlgoFlag(1);
}

unsigned char QORSupportDebugAids::GetDebugModeFlag(l_QORSupportDebugMode mode) const {
  return std::ranges::find(_modes, mode) != _modes.end();
}

void QORSupportDebugAids::AddDebugTexture(const QORString& name) {
  if (std::ranges::find(_textures, name) == _textures.end()) _textures.push_back(name);
}

void QORSupportDebugAids::AddDebugTextureInfo(const DebugTextureInfo& info) {
  if (std::ranges::find(_textureInfos, info.name, &DebugTextureInfo::name) == _textureInfos.end())
    _textureInfos.push_back(info);
}

void QORSupportDebugAids::SetDebugVisuTextureFilter(QORUnicodeString filter) {
  filter.ToLower();
  // The exchange yields the old filter, so setting the same text in other capitals redraws
  // nothing.
  if (std::exchange(_textureFilter, filter) != filter) _support.InvalidatePicture();
}

void QORSupportDebugAids::SetDebugBVH(const VisDebugBVH& info) {
  // Slaves hear of it even if nothing changes here, since their own value may differ.
  _support.TellSlaves(&QORSupportDebugAids::SetDebugBVH, info);
  if (std::exchange(_bvh, info) != info) _support.InvalidatePicture();
}
