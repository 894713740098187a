#pragma once

#include <memory>
#include <vector>

#include "System/QORBaseUnknown.h"
#include "System/QORString.h"
#include "System/QORUnicodeString.h"

// A font file: its path, or its bytes. Fonts may tell how high they are in each size, in a table named
// "VDMX".
class QOR_EXPORT QORFreeTypeFontFile : public QORBaseUnknown {
 public:
  using Bytes = std::shared_ptr<const std::vector<unsigned char>>;

  // Heights of one size, in pixels above the base line.
  struct VdmxRecord {
    uint16_t yPelHeight;  // the size
    int16_t yMax, yMin;
  };

  explicit QORFreeTypeFontFile(const QORUnicodeString& name) : _name(name) {}

  const QORUnicodeString& GetName() const { return _name; }

  // Either one is given once. The bytes are copied.
  HRESULT SetFontData(const QORString& path);
  HRESULT SetFontData(const unsigned char* bytes, unsigned size);
  bool InMemory() const { return _bytes != nullptr; }
  bool GotData() const { return InMemory() || !_path.IsEmpty(); }
  const Bytes& GetFontData() const { return _bytes; }
  const QORString& GetPath() const { return _path; }
  // Faces that are open keep theirs.
  void ReleaseCachedData() { _bytes.reset(); }

  // Off once the font turned out to have no such table that can be used.
  bool GetVdmx() const { return _hasVdmx; }
  void SetVdmx(bool on) { _hasVdmx = on; }
  void SetVdmxTable(const unsigned char* table, size_t size);
  // Sorted by size.
  const std::vector<VdmxRecord>& GetVdmxRecords() const { return _vdmxRecords; }
  HRESULT GetVdmxMetrics(int pixelSize, int* yMax, int* yMin) const;

 protected:
  ~QORFreeTypeFontFile() override;

 private:
  QORUnicodeString _name;
  QORString _path;
  Bytes _bytes;
  bool _hasVdmx = true;
  std::vector<VdmxRecord> _vdmxRecords;
};
