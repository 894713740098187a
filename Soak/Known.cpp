/*
 * Holds a table that a scene's story is matched against, to find out where an answer may differ
 * for a known reason. Its words are the names of parts and changes and the labels they hand to the
 * dice, so "what=assemblyColor" stops matching once that label of "impose" is renamed.
 */
#include "Known.h"

// Each further word narrows a row, and the order counts: "canonical !noEdges" takes canonical
// away, in scenes that have it and lack noEdges. "The same" points to the row above, so rows can't
// be sorted freely. The declaration in the header is what lets other sources see this const.
const std::vector<KnownDifference> knownDifferences = {
    // These are meant.
    {"windows", "share", "one of its places may be selected, and another one seen"},
    {"edits", "batch cylinder", "batches show the finest level of their parts"},
    {"roads", "batch cylinder", "the same"},
    {"identifiers", "share", "they know which of its places is seen, and a ray hits all"},
    {"boxes", "marker", "boxes leave out how large symbols are on the screen"},
    {"boxes", "point", "the same"},
    {"packages", "highlight", "packages don't hold it"},
    {"packages", "lowlight", "the same"},
    {"packages", "point", "the same"},
    {"packages", "marker", "the same"},
    {"packages", "ownViewMode", "the same"},
    {"packages", "cylinder", "it comes as a body with another number of sides"},
    {"packages", "outlines", "what comes as a body has an outline"},

    // These wait to be mended. Whoever does it takes the line away.
    {"packages", "canonical clear", "edges are white by display lists, and black otherwise"},
    {"packages", "clear impose", "merged, a part is opaque below a colour of the table that is imposed"},
    {"*", "frame=flat", "what a bag makes thin is taken for small, and left out"},
    {"clicks", "ownViewMode", "faces that only a rep's own view mode hides are picked"},
    {"boxes", "ownViewMode", "boxes hold them, too"},
    {"roads", "point noEdges", "only display lists hide free points with the edges"},
    {"roads", "lowlight highlight cylinder", "what is both is outlined more thickly by draw information"},
    {"roads", "ownViewMode batch what=assemblyColor", "edges in batches go by the view mode of their bag"},
    {"roads", "canonical ownViewMode", "edges are white by display lists, and black otherwise"},
    {"roads", "canonical !noEdges", "edges are white by display lists, and black otherwise"},
};
