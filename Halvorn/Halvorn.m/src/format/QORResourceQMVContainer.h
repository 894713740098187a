#pragma once

#include "format/QORQMVContainer.h"

// Where a file keeps what several materials share. Its streamer has shared objects of its own.
class QOR_EXPORT QORResourceQMVContainer : public QORQMVContainer {
 public:
  static constexpr char Name[] = "Resources";
  explicit QORResourceQMVContainer(QORQMVContainer* parent);

  // That of the file which the container belongs to. A file that is written gets it now; null when one that
  // is read has none.
  static QORResourceQMVContainer* Find(QORQMVContainer& container);

  QORStreamer* GetResourceStreamer() { return GetStreamer(ResourceStream); }
  QORStreamer& CreateResourceStreamer() { return CreateStreamer(ResourceStream); }

 private:
  static constexpr char ResourceStream[] = "MainQMVResourceStreamer";
};
