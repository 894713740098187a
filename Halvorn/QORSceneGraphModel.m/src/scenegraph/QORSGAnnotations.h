#pragma once

#include "scenegraph/QORSceneGraphIndexImpl.h"
#include "scenegraph/QORSceneGraphMetaDataManagerImpl.h"

class QORQMVContainer;

// Index and metadata on their way through a file, where each has a container beside that of the reps. What
// was read waits here until the whole file has proved sound.
class QORSGAnnotations {
 public:
  static void Write(QORQMVContainer& file, QORRep& root, QORSceneGraphImpl& sceneGraph);
  // False when they are damaged.
  bool Read(const QORQMVContainer& file, QORRep& root);
  void MoveTo(QORSceneGraphImpl& sceneGraph);

 private:
  QORSceneGraphIndexImpl _index{nullptr};
  QORSceneGraphMetaDataManagerImpl _metadata{nullptr};
};
