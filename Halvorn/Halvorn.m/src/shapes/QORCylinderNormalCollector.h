#pragma once

#include <map>
#include <memory>
#include <shared_mutex>
#include <vector>

#include "System/QORBaseUnknown.h"

// Rings of unit normals around an axis, each kept once for all the cylinders that have this axis, either way
// round, and this number of points. A set never moves or goes; any thread may add and read.
class QOR_EXPORT QORCylinderNormalCollector : public QORBaseUnknown {
  QORDeclareClass;

  QORCylinderNormalCollector();
  QORCylinderNormalCollector(const QORCylinderNormalCollector&) = delete;
  QORCylinderNormalCollector& operator=(const QORCylinderNormalCollector&) = delete;
  ~QORCylinderNormalCollector() override;

  // The first coordinate that is not nearly 0. Its sign is the side that the axis points to.
  static int GetLeadingComponent(const float* unitAxis);

  // The number of a set that fits the unit axis and u. A new one starts at u and turns towards v, or away
  // from it when the axis points to the negative side. Throws a QORResourceError when there is no memory.
  int AddNormalSet(const float* axis, const float* u, const float* v, int count);

  // For a number that is no set's: null, and outputs as they were.
  float* GetNormalSet(int index) const;
  // The vectors that the set was made with, which may be another cylinder's; u and v have length 1.
  void Get(int index, float** axis, float** u, float** v) const;
  void GetVectorBase(int index, float* axis, float* u, float* v) const;

  // 3 the object, 1 the object and its sets, other modes the sets.
  virtual unsigned GetSizeInBytes(int mode) const;

 private:
  struct Set;
  // Sets of one count whose axes are much alike.
  struct Cell {
    int count, x, y;
    auto operator<=>(const Cell&) const = default;
  };

  Set* Find(int index) const;
  // -1 for none.
  int NormalSetIndex(const float* axis, const float* u, int count) const;
  int SearchCells(const float* axis, const float* u, int count) const;
  int AddNormalSet2(const float* axis, const float* u, const float* v, int count);

  mutable std::shared_mutex _mutex;
  std::vector<std::unique_ptr<Set>> _sets;
  std::map<Cell, std::vector<int>> _cells;
  bool _allAxesAreUnit = true;  // else cells say nothing about who fits
};
