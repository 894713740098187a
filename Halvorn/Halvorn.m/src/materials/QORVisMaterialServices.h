#pragma once

#include "System/QORSysTypes.h"

class IVisTexturePtr;
class QORGraphicMaterial;
class QORString;
class QORTexturePixelImage;

// Finds the files of textures, materials and shaders: as they are named, in the user's folders, and among the
// resources.
class QOR_EXPORT QORVisMaterialServices {
 public:
  enum Kind : int {
    Texture = 0,
    RawTexture = 1,  // its raw form lies in a folder "rgba" beside it
    Material = 2
  };

  // Replaces the name by the full path; E_FAIL, and no more than "/" for backslashes, when there is no such
  // file.
  static HRESULT FindFullPath(QORString& path, int kind);
  static HRESULT FindTextureFullPath(QORString& path, int kind) { return FindFullPath(path, kind); }

  // The picture of an environment; null without one. Predefined environments name files that a host may bring
  // along: only what is named with its folder is reported when it is missing.
  static IVisTexturePtr CreateEnvironmentTexture(QORString path);

  // New images for the caller to release, or null: from a file, which is searched for when `search` is not 0,
  // and from one of the textures that come with the resources.
  static QORTexturePixelImage* CreateTexture(const char* name, unsigned search);
  static QORTexturePixelImage* CreateTextureFromRessources(const char* name);
  // A new material that draws with one of the effects of the resources; null when there is no such file.
  static QORGraphicMaterial* CreateShaderFromRessources(const char* name);
};
