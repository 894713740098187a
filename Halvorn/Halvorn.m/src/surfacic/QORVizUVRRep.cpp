/*
 * Reads the file that a stored rep names, and passes drawing, child walks and geometry lists on to
 * the rep found there. UnStream starts the load, and Load gives the nested read options of its
 * own, which carry the chain of files being read and the shared count of files still allowed.
 * Without a loaded rep, drawing and listing do nothing.
 */
#include "surfacic/QORVizUVRRep.h"

#include <algorithm>
#include <filesystem>

#include "System/QORGetEnv.h"
#include "format/QORQMVContainer.h"
#include "format/QORReadWriteQmv.h"
#include "graph/QORBagChildren.h"
#include "mesh/QORVizUVRStreamOptions.h"
#include "reps/QORRepGeometry.h"
#include "stream/QORStreamer.h"

QORImplementClass(QORVizUVRRep, QOR3DRep);

namespace {

constexpr int ReservedWords = 6;
constexpr size_t MaxDepth = 16;

}  // namespace

QORVizUVRRep::QORVizUVRRep(const char* url) {
  if (url) _url = url;
}

QORVizUVRRep::~QORVizUVRRep() {
  if (_loaded) _loaded->Destroy();
}

QORVizUVRRep* QORVizUVRRep::CreateRep(const char* url) {
  return new QORVizUVRRep(url);
}

void QORVizUVRRep::DrawShading(QORRender& render, int inside) {
  if (_loaded && OkToDraw(render, &inside) && GetBoundingElement().GetRadius() != 0)
    _loaded->DrawShading(render, inside);
}

HRESULT QORVizUVRRep::StartIterationOnChildren(void*& iterator) {
  return QORBagChildren::StartIteration(_loaded, iterator);
}
HRESULT QORVizUVRRep::GetNextChild(void*& iterator, QORRep*& child) {
  return QORBagChildren::GetNext(iterator, child);
}

void QORVizUVRRep::ListGeometry(QORRepGeometry& geometry) {
  if (auto* const loaded = QORSysDynamicCast<QOR3DRep>(_loaded)) geometry.AddTree(*loaded);
}

void QORVizUVRRep::Stream(QORStreamer& streamer, int) {
  QOR3DRep::Stream(streamer, 0);
  streamer.WriteString(_url.value_or("").c_str());
  for (int i = 0; i < ReservedWords; ++i) streamer.WriteFloat(0.f);
}

void QORVizUVRRep::UnStream(QORStreamer& streamer) {
  static const bool loadsLater = QORGetEnv("SmartLoadingNew") != nullptr;
  QOR3DRep::UnStream(streamer);
  _url = streamer.ReadString().ConvertToChar();
  float reserved[ReservedWords];
  streamer.ReadFloat(reserved, ReservedWords);
  if (_loaded) std::exchange(_loaded, nullptr)->Destroy();
  if (!loadsLater && !streamer.IsCorrupted()) Load(streamer);
}

void QORVizUVRRep::Load(QORStreamer& streamer) {
  const QORVizUVRStreamOptions* const outer = streamer.GetUVR();
  std::error_code error;
  // Links and relative parts are resolved first, so that one file under two names is still
  // recognised in the chain.
  const std::string path = std::filesystem::canonical(*_url, error);
  QORVizUVRStreamOptions options;
  std::vector<std::string>& way = options._values.filesOnTheWay;
  // This is a copy: the same file may be read twice side by side, but not below itself.
  if (outer) way = outer->_values.filesOnTheWay;
  if (error || !std::filesystem::is_regular_file(path, error) || way.size() >= MaxDepth ||
      std::ranges::count(way, path) != 0)
    return;
  auto& filesToLoad = options._values.filesToLoad;
  if (outer) filesToLoad = outer->_values.filesToLoad;
  if (!filesToLoad && streamer.GetQMVContainer()) filesToLoad = streamer.GetQMVContainer()->GetFilesToLoad();
  // fetch_sub returns the count before it: with 1 left this file is read and 0 remains, and the
  // next one marks its streamer corrupted.
  if (filesToLoad && filesToLoad->fetch_sub(1) <= 0) return streamer.SetCorrupted();
  way.push_back(path);
  QORReadUVR(QORUnicodeString(path.c_str()), options, _loaded);
}
