#pragma once

#include "stream/QORQMVSetting.h"
#include "stream/QORSGExtendedData.h"

class QORQmvHeader;
class QORRep;
class QORUnicodeString;

// How a rep that is saved on its own is packed: less precise, and smaller.
class QOR_EXPORT QORSGPlayRepData : public QORSGExtendedData {
 public:
  // What lies in the bounds of the rep is written relative to them.
  enum EOptions {
    QuantisedBounds = 0,
    NoBounds = 1,  // primitives get those of the rep
    QuantisedPositions = 2,
    ShortNormals = 3,  // of 2 bytes
    Normals = 4        // of 3 bytes
  };

  // The first two options exclude each other, and so do the two of the normals.
  void SetOption(EOptions option, bool on);
  bool IsActivated(EOptions option) const { return (_options >> option & 1) != 0; }
  bool Compresses() const { return (_options & 0x1F) != 0; }
  bool IsEqual(const QORSGPlayRepData& other) const { return _options == other._options; }

  QORSGPlayRepData* SafeCastToQORSGPlayRepData() override { return this; }
  bool IsStreamable() const override { return true; }
  bool SimpleQMVStorage() const override { return true; }
  QORSGExtendedDataType GetType() const override { return SGPlayRepDataType; }
  void Stream(QORStreamer& streamer) override;
  void UnStream(QORStreamer& streamer) override;

 private:
  unsigned char _options = 0;
};

class QOR_EXPORT QORSGPlayRepHelper {
 public:
  // Saves the rep alone. Without data all is written as it is; older targets know no data.
  static HRESULT SaveToQMV(QORRep* rep, const QORUnicodeString& path, QORQMVSetting& settings,
                           QORQmvHeader* header, QORSGPlayRepData* data, QORVizTargetQMV target);
};
