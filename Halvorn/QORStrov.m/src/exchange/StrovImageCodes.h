#pragma once

#include <string>
#include <vector>

#include "exchange/StrovWords.h"

class IVisTexturePtr;
class QORPixelImage;

// Pictures as the bytes of files; none when that fails.
namespace strov {

// The wanted one, PNG or JPEG, unless the image needs DDS or HDR.
ImageFormat ChooseFormat(const QORPixelImage& image, ImageFormat wanted);
std::vector<char> EncodeImage(const QORPixelImage& image, ImageFormat format);
// The format comes in as the wanted one. What no format holds becomes a magenta picture.
std::vector<char> EncodeTexture(const IVisTexturePtr& texture, bool keepAlpha, ImageFormat& format);

// In lower case, without its dot.
std::string ExtensionOf(std::string_view path);

}  // namespace strov
