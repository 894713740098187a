#pragma once

#include <cstdint>
#include <memory>

#include "picking/QORPickOptions.h"

class QOREPickingAlgo;

// Its values are the host's.
enum QORPickingStyle : int32_t {};

// Options of one picking request. The window sizes and the accurate mode start from the user's settings; a
// value that is set as a default gives way to any later one, an explicit value only to another explicit one.
class QOR_EXPORT QORVizPickOptions : public QORPickOptions {
 public:
  static constexpr unsigned MaxWindowSize = 16383;

  QORVizPickOptions();
  ~QORVizPickOptions() override;

  // In pixels. Larger ones than the maximum are ignored.
  unsigned GetPickWindowSize() const { return _windowSize.value; }
  void SetPickWindowSize(unsigned size, int isDefault = 0);
  unsigned GetAccuratePickWindowSize() const { return _accurateWindowSize.value; }
  void SetAccuratePickWindowSize(unsigned size, int isDefault = 0);
  unsigned GetAccuratePickMode() const { return _accurateMode.value; }
  void SetAccuratePickMode(unsigned mode, int isDefault = 0) { _accurateMode.Set(mode & 1, isDefault); }
  unsigned GetAccuratePickOnDlgMode() const { return _accurateOnDialogs; }
  void SetAccuratePickOnDlgMode(unsigned mode) { _accurateOnDialogs = mode & 1; }

  QORPickingStyle GetPickMode() const { return _style; }
  void SetPickMode(QORPickingStyle style) { _style = style; }
  bool GetGPUPickingMode() const { return _onGPU; }
  void SetGPUPickingMode(bool on) { _onGPU = on; }
  bool GetGraphPickingMode() const { return _onGraph; }
  void SetGraphPickingMode(bool on) { _onGraph = on; }
  // Point clouds that are loaded as they are needed.
  bool GetPickOOCPointCloud() const { return _outOfCoreClouds; }
  void SetPickOOCPointCloud(bool on) { _outOfCoreClouds = on; }

  void GetPickingAlgo(QOREPickingAlgo*& algorithm) const { algorithm = _algorithm.get(); }
  // Takes it over and deletes the former one. Null changes nothing.
  void SetPickingAlgo(QOREPickingAlgo* algorithm);

 private:
  struct Choice {
    void Set(unsigned newValue, int asDefault);

    unsigned value;
    bool isDefault = true;
  };

  std::unique_ptr<QOREPickingAlgo> _algorithm;
  Choice _windowSize, _accurateWindowSize, _accurateMode;
  QORPickingStyle _style{};
  bool _accurateOnDialogs = true;
  bool _outOfCoreClouds = true;
  bool _onGPU = false;
  bool _onGraph = true;
};
