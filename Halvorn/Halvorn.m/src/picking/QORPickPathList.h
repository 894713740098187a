#pragma once

#include "System/list.h"
#include "picking/QORPickPath.h"

// What comes first among hits that depth sorts.
enum QORPickPriority : int {
  QORPickNearest = 0,
  QORPickThinnest = 1,  // points before lines before faces, also those that faces hide
  // The same, then by the distance from the middle of the window. What another point hides, as a
  // neighbourhood tells, comes behind all other points and lines.
  QORPickClosest = 2,
  QORPickClosestPriority = 3,  // the same, then by priority rather than depth
};

// Where a picking render puts its hits. The list holds one reference on each path.
class QOR_EXPORT QORPickPathList {
 public:
  QORPickPathList() = default;
  QORPickPathList(const QORPickPathList& other);
  // Keeps its own limit.
  QORPickPathList& operator=(const QORPickPathList& other);
  virtual ~QORPickPathList();

  // Takes over the caller's reference, unless the list is full: then the path stays the caller's.
  QORPickPathList& operator+=(QORPickPath* path);
  QORPickPathList& operator+=(QORPickPath& path) { return *this += &path; }
  // Hands the reference back to the caller.
  QORPickPathList& operator-=(QORPickPath* path);
  QORPickPathList& operator-=(QORPickPath& path) { return *this -= &path; }
  void Reset();

  int GetPathCount() const { return _paths.Size(); }
  list<QORPickPath>& GetPickPathList() { return _paths; }
  const list<QORPickPath>& GetPickPathList() const { return _paths; }
  int IsContained(QORPickPath* path) const { return _paths.Find(path) >= 0; }
  // Renders raise the limit for what is always in front. Those that select much begin without one.
  static constexpr int NoPickLimit = 100000000;
  int GetMaxPickLimit() const { return _maxPickLimit; }
  void SetMaxPickLimit(int limit) { _maxPickLimit = limit; }

  // 1 when the first two paths or more lie at the same depth.
  int GetOverlapInformation() const;
  // Keeps, of the faces, those that are connected to a picked edge.
  void SelectFacesFromConnectedEdges();
  // The best hit comes first: axes and the like, then what is drawn over everything, then what depth sorts.
  // Flat drawings behind a 3D view are dropped.
  void SortGraphicAttributeSet(QORPickPriority priority);

 private:
  list<QORPickPath> _paths;
  int _maxPickLimit = 1000;
};
