#pragma once

#include "stream/QORSGData.h"

class QORQMVContainer;

// What a tessellated-geometry file says about itself: how fine its tessellation is, when and in which version
// it was written. Applications compare it with their settings to see whether the file is up to date.
class QOR_EXPORT QORQmvHeader {
 public:
  // With the settings of the session: those in force, or only the user's own. E_FAIL when some are missing.
  HRESULT FillFromSession(int version, bool overridden = true);
  void Stream(QORStreamer& streamer) const;
  void UnStream(QORStreamer& streamer);
  // Where files have it: from a version on in a streamer of this name, before in a container.
  static constexpr int StreamerVersion = 210042400;
  static constexpr char Name[] = "Header";
  // False when the file has no sound one.
  bool ReadFrom(QORQMVContainer& file);

  int GetVersionNumber() const { return _version; }
  void SetVersionNumber(int version) { _version = version; }
  // Seconds since 1970.
  int GetTimeStamp() const { return _timeStamp; }
  void SetTimeStamp(int timeStamp) { _timeStamp = timeStamp; }

  // Modes are those of QORGeomVisuTessParam. The last value is the accuracy of curves.
  void Get3DSagInformations(int& mode, double& sag, double& curves) const;
  void Set3DSagInformations(int mode, double sag, double curves);
  void Get2DSagInformations(int& mode, double& sag) const;
  void Set2DSagInformations(int mode, double sag);
  void GetAdaptiveQualityForTessellation(unsigned& on) const { on = _adaptiveQuality; }
  void SetAdaptiveQualityForTessellation(unsigned on) { _adaptiveQuality = on; }
  // The second one is the mode of optimised meshes.
  void GetTessellationInformations(unsigned& first, unsigned& optimizedMesh) const;
  void SetTessellationInformations(unsigned first, unsigned optimizedMesh);
  int GetWireGaps() const { return _wireGaps; }
  void SetWireGaps(int on) { _wireGaps = on; }
  int GetEdgeSmoothness() const { return _edgeSmoothness; }
  void SetEdgeSmoothness(int on) { _edgeSmoothness = on; }
  int GetXoTextMode() const { return _xoTextMode; }
  void SetXoTextMode(int mode) { _xoTextMode = mode; }

  // Of the whole scene, minimum and maximum; false without one.
  bool GetBoundingBox(float box[6]) const;
  void SetBoundingBox(const float box[6]);
  QORSGData& GetData() { return _data; }

 private:
  int _version = 0;
  int _timeStamp = 0;
  int _3DMode = 0, _2DMode = 0;
  double _3DSag = 0, _curveAccuracy = 0, _2DSag = 0;
  unsigned _adaptiveQuality = 0;
  unsigned _tessellation[2] = {};
  int _wireGaps = 0;
  int _edgeSmoothness = 0;
  int _xoTextMode = 0;
  bool _hasBox = false;
  float _box[6] = {};
  QORSGData _data;
};
