#pragma once

#include "System/QORHandler.h"

class QORStreamer;
class QORTexturePixelImage;

// The picture of a material or a light in its record; null is allowed. Shared ones stay shared.
namespace QORTextureImageStream {

void Write(QORStreamer& streamer, QORTexturePixelImage* image);
QORHandler<QORTexturePixelImage> Read(QORStreamer& streamer);
// What QORResourceQMVContainer::AddResource wrote, or the listed image of its name.
QORHandler<QORTexturePixelImage> ReadResource(QORStreamer& streamer);

// Before, pictures stood in the records of their owners, and there were no shaders.
bool HasResources(const QORStreamer& streamer);

}  // namespace QORTextureImageStream
