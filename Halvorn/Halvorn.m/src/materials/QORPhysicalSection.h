#pragma once

#include <functional>

#include "System/QORHandler.h"
#include "System/QORString.h"

class QORIPhysicalMaterial;
class QORPixelImage;
class QORStreamer;

// What follows the legacy record of a physical material in a stream: its configuration and its textures.
namespace QORPhysicalSection {

constexpr int FirstVersion = 210041700;

struct Texture {
  enum Kind { Scalar, Color, Map };

  Kind kind;
  QORString channel;
  QORHandler<QORPixelImage> image;  // null when there is none to be had
  QORString path;                   // of one that goes by its file
};

// Null writes a section without content.
QOR_EXPORT void Write(QORStreamer& streamer, const QORIPhysicalMaterial* material);
// `configure` takes the text and answers the version that it names, or 0.
void Read(QORStreamer& streamer, const std::function<float(const char*)>& configure,
          const std::function<void(const Texture&)>& take);
// Whether one begins here.
bool Follows(const QORStreamer& streamer);

}  // namespace QORPhysicalSection
