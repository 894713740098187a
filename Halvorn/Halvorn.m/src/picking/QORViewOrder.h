#pragma once

#include <vector>

#include "System/QORExport.h"
#include "System/list.h"

class QORPickPath;
class QORViewpoint;

// Which of several views in space covers the others, for all who sort hits. Views are picked in the order in
// which they are drawn.
class QOR_EXPORT QORViewOrder {
 public:
  explicit QORViewOrder(const list<QORPickPath>& picked);

  bool HasSeveral() const { return _views.size() > 1; }
  // 0 is the uppermost one. What comes in front of all of them, such as axes and dialogs, has -1.
  int GetRank(const QORViewpoint* viewpoint) const;

 private:
  std::vector<const QORViewpoint*> _views;  // the uppermost one first
};
