#pragma once

#include <span>

class QORRep;

// `made` is new: it has no parents, and nobody else knows it.
struct QORReplacement {
  QORRep *former, *made;
};

// The look and all other settings that 3D reps have in common, and the placement of bags.
void QORCopySettings(const QORRep& from, QORRep& to);

// Puts 3D reps in the places of others, which are destroyed. Whatever others know a former rep by, or have
// given to it, goes over: settings, places in all bags, children, manipulator, identifiers, composites and
// weak references. Only what is drawn of it is made anew.
void QORReplaceReps(std::span<const QORReplacement> replacements);
