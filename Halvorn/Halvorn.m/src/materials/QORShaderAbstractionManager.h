#pragma once

#include "System/QORHandler.h"
#include "System/QORString.h"
#include "System/QORSysTypes.h"
#include "System/QORUnicodeString.h"

class IVisTexturePtr;
class QORGraphicMaterial;
class QORStreamer;
class QORTexturePixelImage;

// Which effects go into files, and the textures that effects and physical materials know by a file name.
// Such a texture comes back in the list of texture images and, where the variable "QORTemp" names a
// directory, as a file in "QMVResources" below it.
class QOR_EXPORT QORShaderAbstractionManager {
 public:
  // Whether the file of its effect lies in one of the directories of the variable "QORInstallPath".
  static unsigned char CheckKvfxToStreamAuthorization(const QORGraphicMaterial* material);
  // The image format that the name of a file suggests, such as "JPEG"; a number at its end is passed over.
  static QORUnicodeString ShaderParamRetrieveTextureExtension(const QORUnicodeString& fileName);

  // A blank texture stands in for a file that can't be read.
  static void StreamShaderTexture(QORStreamer& streamer, const QORString& name);
  // E_FAIL, or null, and no name when there is no image.
  static HRESULT UnstreamShaderTexture(QORStreamer& streamer, QORString& name);
  static QORHandler<QORTexturePixelImage> UnstreamShaderImage(QORStreamer& streamer, QORString& name);
  // With the variable "PHYSICAL_MAT_CLEAN_CACHE_AFTER_UNSTREAM": deletes the file if this process wrote it
  // into the cache. The name goes on standing for the image.
  static void CleanCache(const QORString& name);
  // From the file, or else from the listed image of this name.
  static IVisTexturePtr CreateTexture(const QORString& name);
};
