#pragma once

#include <vector>

#include "System/QORExport.h"

class QORVisInfiniteEnvironmentStack;

// The stacks that show an environment, an ambiance or an overload, and so must hear of its changes. They are
// not owned.
class QOR_EXPORT QORVisAttachedStacks {
 public:
  void Attach(QORVisInfiniteEnvironmentStack* stack);
  void Detach(QORVisInfiniteEnvironmentStack* stack);
  void SetModify(bool recomputeDeferredDraw = false) const;
  bool AreSeveral() const { return _stacks.size() > 1; }

 private:
  std::vector<QORVisInfiniteEnvironmentStack*> _stacks;
};
