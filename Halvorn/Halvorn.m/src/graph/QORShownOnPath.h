#pragma once

// Whether an element shows once more, as what a path leads to, such as a selection. Then it covers what it
// repeats, and in a colour of its own it shows no materials. The last joins them where a path leads to
// elements, not to a whole rep.
enum QORShownOnPath : int { QORNotOnPath, QOROnPath = 1, QOROnPathInOwnColor = 2, QORElementsOnPath = 4 };

// A body is marked by its edges. What follows them stands in for them where none is in sight.
enum QORMarkStep : int { QORMarkEnds, QORMarkByEdges, QORMarkIfUnseen };
