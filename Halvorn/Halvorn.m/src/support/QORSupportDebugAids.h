#pragma once

#include <vector>

#include "System/QORString.h"
#include "support/VisSupportRecords.h"

class QORSupport;

// Part of a support's letter: aids for whoever debugs a driver. The lists hold each name once.
class QOR_EXPORT QORSupportDebugAids {
 public:
  // Drivers know further modes.
  enum l_QORSupportDebugMode : int { DebugSprites = 0 };
  // A texture that the driver is to show, and how.
  struct DebugTextureInfo {
    QORString name;
    bool flags[3] = {};
    int32_t index = -1;
    uint32_t options[3] = {};
    float scale = 255;
  };

  void AddDebugMode(l_QORSupportDebugMode mode);
  void RemoveDebugMode(l_QORSupportDebugMode mode);
  unsigned char GetDebugModeFlag(l_QORSupportDebugMode mode) const;
  void AddDebugTexture(const QORString& name);
  void ClearDebugTexture() { _textures.clear(); }
  void GetDebugTextureList(std::vector<QORString>& names) const { names = _textures; }
  void AddDebugTextureInfo(const DebugTextureInfo& info);
  void ClearDebugTextureInfo() { _textureInfos.clear(); }
  void GetDebugTextureInfoList(std::vector<DebugTextureInfo>& infos) const { infos = _textureInfos; }
  // It is kept in lower case.
  void SetDebugVisuTextureFilter(QORUnicodeString filter);
  void GetDebugVisuTextureFilter(QORUnicodeString& filter) const { filter = _textureFilter; }
  void GetDebugBVH(VisDebugBVH& info) const { info = _bvh; }
  void SetDebugBVH(const VisDebugBVH& info);
  void GetDebugShadowsInfo(VisDebugShadowsInfo& info) const { info = _shadows; }
  void SetDebugShadowsInfo(const VisDebugShadowsInfo& info) { _shadows = info; }

 protected:
  explicit QORSupportDebugAids(QORSupport& support) : _support(support) {}
  void Copy(const QORSupportDebugAids& source) { _bvh = source._bvh; }

 private:
  void InvalidateIfShown(l_QORSupportDebugMode mode);

  QORSupport& _support;
  std::vector<l_QORSupportDebugMode> _modes;
  std::vector<QORString> _textures;
  std::vector<DebugTextureInfo> _textureInfos;
  QORUnicodeString _textureFilter;
  VisDebugBVH _bvh;
  VisDebugShadowsInfo _shadows;
};
