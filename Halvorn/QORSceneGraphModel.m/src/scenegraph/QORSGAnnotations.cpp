/*
 * Writes the index and the metadata of a scene graph into two named containers of a file and reads
 * them back, with reps named by paths from the root. Read fills the tables of this object alone,
 * so the scene graph changes only with MoveTo, which should follow a Read that returned true.
 */
#include "scenegraph/QORSGAnnotations.h"

#include "format/QORQMVContainer.h"
#include "scenegraph/QORSGElementPaths.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "scenegraph/QORSceneGraphMetaDataManager.h"

static constexpr char IndexName[] = "SGIndex", MetadataName[] = "SGMetadata";

void QORSGAnnotations::Write(QORQMVContainer& file, QORRep& root, QORSceneGraphImpl& sceneGraph) {
  // Shared by both tables, so searches made for the index serve the metadata too.
  QORSGElementPaths paths(&root);
  const auto write = [&](const char* name, auto& entries) {
    entries.Stream(*(new QORQMVContainer(&file, name))->GetStreamer(), paths);
  };
  if (auto& index = *sceneGraph.GetIndex()->GetImpl(); index.GetIndexSize()) write(IndexName, index);
  if (auto& metadata = *sceneGraph.GetMetadataManager()->GetImpl(); metadata.GetElementsCount())
    write(MetadataName, metadata);
}

bool QORSGAnnotations::Read(const QORQMVContainer& file, QORRep& root) {
  QORSGElementPaths paths(&root);
  const auto read = [&](const char* name, auto& entries) {
    QORQMVContainer* const container = file.GetChildContainer(name);
    // Write makes no container for an empty table, so a missing one is no damage.
    if (!container) return true;
    QORStreamer* const streamer = container->GetStreamer();
    return streamer && SUCCEEDED(entries.UnStream(*streamer, paths)) && streamer->SettleCharges();
  };
  return read(IndexName, _index) && read(MetadataName, _metadata);
}

void QORSGAnnotations::MoveTo(QORSceneGraphImpl& sceneGraph) {
  sceneGraph.GetIndex()->GetImpl()->TakeEntries(_index);
  sceneGraph.GetMetadataManager()->GetImpl()->TakeEntries(_metadata);
}
