#pragma once

#include <mutex>

#include "System/QORExport.h"
#include "System/QORHolder.h"
#include "graph/QORShownOnPath.h"

class QORGraphicAttributeSet;
class QORRender;
class QORRep;
class QORRepPath;

// The path of a rep that draws another place of the graph again, and what 2D and 3D reps of that kind do
// alike. It has a reference on the path, which may be null.
class QOR_EXPORT QORReplayedPath {
 public:
  explicit QORReplayedPath(QORRepPath* path);
  QORReplayedPath(const QORReplayedPath& source);
  QORReplayedPath& operator=(const QORReplayedPath& source);
  ~QORReplayedPath();

  QORRepPath* Get() const { return _path; }
  // With a reference for the caller.
  QORRepPath* Share() const;
  // Without a path, an empty one that all share.
  QORRepPath& GetOrEmpty() const;
  // From this rep on, as a child of the bag if there is one.
  QORHolder<QORRepPath> GetRest(int first, QORRep* bag) const;
  void SetInvalid() { _isInvalid = true; }
  bool IsDrawn() const { return _path && !_isInvalid; }

  // Draws the path from its top, without sprites, and as an element of its own colour if it has one. The walk
  // moves the cursor of the path, which several reps may hold: the caller has the lock.
  void Replay(QORRender& render, QORShownOnPath how = QOROnPath);
  static std::unique_lock<std::recursive_mutex> Lock();

  // What the rep imposes on the path when it is highlighted or lowlighted.
  static unsigned GetInheritance(const QORRep& rep);
  // Calls the rep's DrawShading while this much of the look is imposed, under that of the background.
  static void DrawInheriting(QORRep& rep, QORRender& render, int inside, unsigned inheritance,
                             const QORGraphicAttributeSet& look);

 private:
  QORRepPath* _path;
  bool _isInvalid = false;
  bool _isUnderWay = false;
};
