#pragma once

#include <functional>
#include <utility>

#include "primitives/QORDynamicGP.h"

// Does what it was told, once, in the middle of a drawing pass. Added first, it is replayed before all else.
class Tripwire : public QORDynamicGP {
 public:
  explicit Tripwire(std::function<void()>& action) : _action(action) {}
  void ImmediateDraw(QORRender&, const QORViewpoint*, const QORViewport*) override {
    if (_action) std::exchange(_action, nullptr)();
  }

 private:
  std::function<void()>& _action;
};
