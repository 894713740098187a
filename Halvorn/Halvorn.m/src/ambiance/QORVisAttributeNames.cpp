/*
 * Turns numeric attribute codes into constant strings. Each public function owns a static table
 * whose order is the numbering, and passes it to Find, which does the bounds check for all of
 * them. The strings live as long as the program, so callers may keep the pointers and must not
 * free them.
 */
#include "ambiance/QORVisAttributeNames.h"

#include <span>

namespace {

// One comparison is enough, as an unsigned index cannot lie below the table.
const char* Find(std::span<const char* const> names, unsigned index) {
  return index < names.size() ? names[index] : nullptr;
}

}  // namespace

const char* QORVisColorName(unsigned index) {
  // From the last index downwards.
  static constexpr const char* names[] = {
      "TRUECOLOR", "BACKGROUND", "FOREGROUND",  "LOWLIGHT",     "HIGHLIGHT",    "PREHIGHLIGHT",
      "BLACK",     "WHITE",      "RED",         "GREEN",        "BLUE",         "YELLOW",
      "MAGENTA",   "CYAN",       "HANDLECOLOR", "UPDATENEEDED", "EDGEHIGHLIGHT"};
  // Index 255 gives entry 0, TRUECOLOR, and 239 gives entry 16, EDGEHIGHLIGHT; 238 falls off the
  // table. An index above 255 wraps round to a huge number, which Find also answers with null.
  return Find(names, 255 - index);
}

const char* QORVisLineTypeName(unsigned type) {
  // The null entry holds place 0, so that "solid" is type 1 and "edge" is type 8.
  static constexpr const char* names[] = {nullptr,   "solid",   "dotted", "dashed", "dot-dash",
                                          "phantom", "unknown", "none",   "edge"};
  return Find(names, type);
}

const char* QORVisRepTypeName(unsigned type) {
  static constexpr const char* names[] = {"none", "edge", "skin", "volume"};
  return Find(names, type);
}

const char* QORVisSymbolName(unsigned symbol) {
  // The position is the code: OPEN_ARROW is 14 and MANIPULATOR_TRIANGLE is 29. Inserting a name
  // anywhere but at the end renumbers those after it.
  static constexpr const char* names[] = {"NOTUSED",
                                          "CROSS",
                                          "PLUS",
                                          "CONCENTRIC",
                                          "COINCIDENT",
                                          "FULLCIRCLE",
                                          "FULLSQUARE",
                                          "STAR",
                                          "DOT",
                                          "SMALLDOT",
                                          "MISC1",
                                          "MISC2",
                                          "FULLCIRCLE2",
                                          "FULLSQUARE2",
                                          "OPEN_ARROW",
                                          "UNFILLED_ARROW",
                                          "BLANKED_ARROW",
                                          "FILLED_ARROW",
                                          "UNFILLED_CIRCLE",
                                          "BLANKED_CIRCLE",
                                          "FILLED_CIRCLE",
                                          "CROSSED_CIRCLE",
                                          "BLANKED_SQUARE",
                                          "FILLED_SQUARE",
                                          "BLANKED_TRIANGLE",
                                          "FILLED_TRIANGLE",
                                          "MANIPULATOR_SQUARE",
                                          "MANIPULATOR_DIAMOND",
                                          "MANIPULATOR_CIRCLE",
                                          "MANIPULATOR_TRIANGLE"};
  return Find(names, symbol);
}
