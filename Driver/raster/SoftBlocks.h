#pragma once

class IVisTexture;
class QORPixelImage;

namespace SoftBlocks {

// The first picture of a texture that IVisTextureExporter makes no image of: BC4 to BC7, half floats and
// volumes. For the caller to release; null for all others, and without texels. BC4 is grey, and BC5 a normal
// map, which gains its third coordinate.
QORPixelImage* ReadFirstPicture(const IVisTexture& texture);

}  // namespace SoftBlocks
