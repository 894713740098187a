#pragma once

#include "System/QORExport.h"

class QORViz3DFace;

// Reads and writes the indices of a face as vertex numbers or, when asked, as positions in the coordinate
// array. They come as stored: triangles, then strips, then fans. The face widens its indices for a value that
// needs it.
class QOR_EXPORT QORViz3DFaceTrianglesIterator {
 public:
  explicit QORViz3DFaceTrianglesIterator(QORViz3DFace* face);
  virtual ~QORViz3DFaceTrianglesIterator();

  unsigned GetNbTriangles() const { return _triangleCount; }
  unsigned GetNbStrips() const { return _stripCount; }
  unsigned GetNbFans() const { return _fanCount; }
  unsigned GetNbIndices() const { return 3 * _triangleCount + _stripIndexCount + _fanIndexCount; }
  unsigned GetNbVerticesPerStrip(unsigned strip) const;
  unsigned GetNbVerticesPerFan(unsigned fan) const;

  // 0 out of range, where writing does nothing. The last three count within their section.
  unsigned GetIndex(unsigned i) const;
  unsigned GetTriangleIndex(unsigned i) const;
  unsigned GetStripIndex(unsigned i) const;
  unsigned GetFanIndex(unsigned i) const;
  void SetIndex(unsigned i, unsigned value);
  void SetTriangleIndex(unsigned i, unsigned value);
  void SetStripIndex(unsigned i, unsigned value);
  void SetFanIndex(unsigned i, unsigned value);

  void SetVerticesIndicesAsPosInArray(int on) { _asPositions = on != 0; }
  int AreVerticesIndicesAsPosInArray() const { return _asPositions; }

 protected:
  void InitDataFromFace();
  void CheckIndexType(unsigned stored);

 private:
  unsigned Read(const void* indices, unsigned i) const;
  // Widening moves the sections, so that this one is told by its member.
  void Write(const void* QORViz3DFaceTrianglesIterator::*section, unsigned i, unsigned value);

  const void* _triangles = nullptr;
  const void* _strips = nullptr;
  const void* _fans = nullptr;
  unsigned _triangleCount = 0;
  unsigned _stripCount = 0;
  unsigned _fanCount = 0;
  unsigned _indexType = 2;
  const unsigned* _stripLengths = nullptr;
  const unsigned* _fanLengths = nullptr;
  unsigned _stripIndexCount = 0;
  unsigned _fanIndexCount = 0;
  QORViz3DFace* _face;
  bool _packed = false;
  bool _asPositions = false;
};
