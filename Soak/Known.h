#pragma once

#include <vector>

// A difference that is meant, or that waits to be mended. Where a scene has all these words, the question is
// asked without what the first one says. Words are those of a scene's story: a kind of call, or one of its
// choices as "kind.choice" or "choice", perhaps with "=value"; behind a "!" one that isn't there, and with a
// "|" between them any of several. Some questions have words of their own, for what they choose.
struct KnownDifference {
  const char* question;  // "*" for all
  const char* words;
  const char* reason;
};
extern const std::vector<KnownDifference> knownDifferences;
