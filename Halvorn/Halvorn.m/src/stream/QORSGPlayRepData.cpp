/*
 * Holds the packing options of a rep as bits of one byte, which is also their stored form, and
 * saves a single rep by handing these options to QmvWriteMain in a temporary scene graph.
 */
#include "stream/QORSGPlayRepData.h"

#include "System/QORTrace.h"
#include "System/QORUnicodeString.h"
#include "format/QORReadWriteQmv.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "stream/QORStreamer.h"

void QORSGPlayRepData::SetOption(EOptions option, bool on) {
  const auto bit = [](int k) { return static_cast<unsigned char>(1 << k); };
  if (!on) {
    _options &= static_cast<unsigned char>(~bit(option));
    return;
  }
  // Both bits of a pair are cleared before the new one is set: with ShortNormals on (8), turning
  // on Normals clears 8 and 16 and then sets 16.
  constexpr EOptions exclusive[][2] = {{QuantisedBounds, NoBounds}, {ShortNormals, Normals}};
  for (const auto& pair : exclusive) {
    if (option == pair[0] || option == pair[1])
      _options &= static_cast<unsigned char>(~(bit(pair[0]) | bit(pair[1])));
  }
  _options |= bit(option);
}

void QORSGPlayRepData::Stream(QORStreamer& streamer) {
  streamer.WriteUChar(_options);
}
void QORSGPlayRepData::UnStream(QORStreamer& streamer) {
  streamer.ReadUChar(_options);
}

HRESULT QORSGPlayRepHelper::SaveToQMV(QORRep* rep, const QORUnicodeString& path, QORQMVSetting& settings,
                                      QORQmvHeader* header, QORSGPlayRepData* data, QORVizTargetQMV target) {
  constexpr int FirstVersionWithData = 210042410;
  const auto fail = [](int step) {
    QORSysBftier(step, "QORSGPlayRepHelper::SaveToQMV");
    return E_FAIL;
  };
  if (!rep) return fail(100);
  if (path.IsEmpty()) return fail(200);
  QORSceneGraphImpl graph;  // without a root: the rep belongs to whoever has it
  // 0 means the newest version, so it gets the data although it is less than FirstVersionWithData.
  if (target == 0 || target >= FirstVersionWithData) {
    QORSGPlayRepData* const packing = data ? data : new QORSGPlayRepData;
    graph.SetSGExtendedData(packing);
    // Only an object made here is released once the graph has it; the caller's own data keeps its
    // count.
    if (!data) packing->Release();
  }
  const int status = QmvWriteMain(rep, QORQMVCompoundStorage, target, path.CastToCharPtr(), settings, nullptr,
                                  header, &graph);
  return status == QORQmvSuccess ? S_OK : fail(500);
}
