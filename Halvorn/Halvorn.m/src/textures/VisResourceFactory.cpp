/*
 * Makes a texture from a description and tests whether an existing one fits. Creation sets the
 * modes one after the other on a bare texture from the context manager, and the comparison reads
 * such settings back.
 */
#include "textures/VisResourceFactory.h"

#include "base/QORVisualizationScheduler.h"
#include "textures/QORVisuContextManager.h"

QORVisuTexture* CreateTextureResource(const VisTextureTokenDesc& description) {
  QORVisuContextManager* const manager = QORVisualizationScheduler::GetContextManager();
  // Without a context manager the answer is null, the same as when no texture is made.
  QORVisuTexture* const texture =
      manager ? manager->CreateVisuTexture(description.width, description.height, description.format)
              : nullptr;
  if (!texture) return nullptr;
  if (description.isRectangle) texture->SetRectangleMode();
  // Asks the texture itself, so that its actual mode decides whether the size may change.
  if (!texture->IsRectangleMode() && description.multiSampling == 0 && description.isPowerOfTwo)
    texture->ResizeDimensionToPowerOf2();
  if (description.isCubeMap) texture->SetCubeMapMode();
  if (description.multiSampling != 0) texture->SetMultiSampling(description.multiSampling);
  if (description.floatMode != 0) texture->SetFloatMode(description.floatMode);
  texture->SetStoreInRamFlag(0);
  texture->SetTextureParameters(description.parameters);
  return texture;
}

bool IsSameResource(const QORVisuTexture& texture, const VisTextureTokenDesc& description) {
  int width, height;
  texture.GetDimension(width, height);
  // The modes are compared with 0 first, since a plain 2 == true would be false.
  return width == description.width && height == description.height &&
         texture.GetFormat() == description.format &&
         (texture.IsRectangleMode() != 0) == description.isRectangle &&
         (texture.IsCubeMapMode() != 0) == description.isCubeMap &&
         texture.GetMultiSampling() == description.multiSampling &&
         texture.IsSameParam(description.parameters) &&
         texture.GetStoreInRamFlag() == description.storeInRam &&
         texture.GetFloatMode() == description.floatMode;
}
