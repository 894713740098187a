#pragma once

#include <optional>
#include <string>

#include "reps/QOR3DRep.h"

class QORVizUVRStreamOptions;
// What it means is up to those who load reps later.
using QORUVRLoadState = int32_t;

// Stands for what another UVR file holds, and draws it once it is loaded. Reading the rep loads it, unless
// SmartLoadingNew is in the environment: only from a regular local file, at most 16 files deep, from none
// twice on the way down, and no more than 65,536 files in all.
class QOR_EXPORT QORVizUVRRep : public QOR3DRep {
  QORDeclareClass;

  static QORVizUVRRep* CreateRep(const char* url = nullptr);

  // Null without one.
  const char* GetUrl() const { return _url ? _url->c_str() : nullptr; }
  // It destroys the one that it has at its end.
  void SetUVRRep(QORRep* rep) { _loaded = rep; }
  QORRep* GetUVRRep() const { return _loaded; }
  QORUVRLoadState GetState() const { return _state; }
  void SetState(QORUVRLoadState state) { _state = state; }

  void DrawShading(QORRender& render, int inside) override;
  // What is loaded is read.
  HRESULT StartIterationOnChildren(void*& iterator) override;
  HRESULT GetNextChild(void*& iterator, QORRep*& child) override;
  void ListGeometry(QORRepGeometry& geometry) override;
  vDrawInformation* GetDrawInformation() override { return nullptr; }
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  explicit QORVizUVRRep(const char* url);
  ~QORVizUVRRep() override;

 private:
  // The streamer is that of the file that holds this rep.
  void Load(QORStreamer& streamer);

  QORRep* _loaded = nullptr;
  std::optional<std::string> _url;
  QORUVRLoadState _state = 0;
};
