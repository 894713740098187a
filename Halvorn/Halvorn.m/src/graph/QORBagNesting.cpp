/*
 * Counts the live guards of each thread and reports every one past the 4000th.
 */
#include "graph/QORBagNesting.h"

#include "System/QORCheck.h"

namespace {

constinit thread_local int depth = 0;

}  // namespace

QORBagNesting::QORBagNesting() : _depth(depth) {
  ++_depth;
  QORCheckTrue(!IsTooDeep(), "Bags are nested too deeply: their content is left out");
}
