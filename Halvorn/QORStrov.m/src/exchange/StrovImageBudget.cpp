/*
 * Adds up the bytes and the pixels of a document's images and checks both sums against limits
 * taken from the document's size.
 */
#include "exchange/StrovImageBudget.h"

#include "Image/QORPixelImageIO.h"
#include "System/QORCheck.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTexturePtr.h"

bool StrovImageBudget::Take(uint64_t bytes, uint64_t documentSize) {
  constexpr uint64_t MaxRepeats = 8;
  // Added before the test, so a refused image counts too: for a document of 100 bytes, 500 and
  // then 400 exceed 800.
  _bytes += bytes;
  return QORCheckTrue(_bytes <= MaxRepeats * documentSize && _pixels <= QORMaxPixels(documentSize),
                      "An image is left out");
}

void StrovImageBudget::Count(const QORPixelImage* image) {
  int width = 0, height = 0;
  if (image) image->GetSize(width, height);
  _pixels += uint64_t{1} * width * height;
}

void StrovImageBudget::Count(const IVisTexturePtr& texture) {
  IVisTextureHeader header;
  if (texture && texture->GetHeader(header))
    _pixels += uint64_t{1} * header.width * header.height * header.depth;
}
