#pragma once

#include <span>
#include <vector>

#include "System/QORHolder.h"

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
// Its steps, for a scene that is drawn meanwhile. Hosts hear of the materials in the first one, so only the
// second one may hold frames up. The end of the former ones is left to the caller. The answer holds those
// that only their places may have kept: until then it must live.
void QORTakeSettings(std::span<const QORReplacement> replacements);
[[nodiscard]] std::vector<QORHolder<QORRep>> QORTakePlaces(std::span<const QORReplacement> replacements);
