#pragma once

#include "System/QORExport.h"

class QOR3DIndexedLineGP;

// Reads the indices of a line as vertex numbers or, when asked, as positions in the coordinate array.
class QOR_EXPORT QOR3DIndexedLineGPIterator {
 public:
  explicit QOR3DIndexedLineGPIterator(const QOR3DIndexedLineGP* line);
  virtual ~QOR3DIndexedLineGPIterator();

  unsigned GetNbIndices() const { return _count; }
  // 0 out of range.
  unsigned GetIndex(unsigned i) const;

  void SetVerticesIndicesAsPosInArray(int on) { _asPositions = on != 0; }
  int AreVerticesIndicesAsPosInArray() const { return _asPositions; }

 protected:
  void InitDataFromLine();

 private:
  void* _indices = nullptr;
  unsigned _count = 0;
  unsigned _width = 2;
  const QOR3DIndexedLineGP* _line;
  unsigned char _packed = 0;
  bool _asPositions = false;
};
