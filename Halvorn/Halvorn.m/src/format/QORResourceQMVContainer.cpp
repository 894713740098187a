#include "format/QORResourceQMVContainer.h"

QORResourceQMVContainer::QORResourceQMVContainer(QORQMVContainer* parent) : QORQMVContainer(parent, Name) {}

QORResourceQMVContainer* QORResourceQMVContainer::Find(QORQMVContainer& container) {
  QORQMVContainer& root = container.GetRootContainer();
  if (QORQMVContainer* const found = root.GetChildContainer(Name))
    return static_cast<QORResourceQMVContainer*>(found);
  if (!root.IsWritable()) return nullptr;
  QORResourceQMVContainer* const made = new QORResourceQMVContainer(&root);
  made->CreateResourceStreamer();
  return made;
}
