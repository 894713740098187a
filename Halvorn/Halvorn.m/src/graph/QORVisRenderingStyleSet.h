#pragma once

#include <deque>

#include "base/QORVizBaseIUnknown.h"
#include "graph/QORVisPLMRenderingStyleData.h"

// Rendering styles by their number, which a support uses in place of those of the process.
class QOR_EXPORT QORVisRenderingStyleSet : public QORVizBaseIUnknown {
 public:
  static QORVisRenderingStyleSet* Create() { return new QORVisRenderingStyleSet; }
  // Shares nothing with this set, not even the materials.
  QORVisRenderingStyleSet* Clone() const;

  // Null beyond the last one.
  const QORVisPLMRenderingStyleData* GetRenderingStyle(unsigned index) const;
  // Plain styles fill a gap.
  void SetRenderingStyle(unsigned index, const QORVisPLMRenderingStyleData& style);
  void ResetRenderingStyles() { _styles.clear(); }

  // Given by whoever changes the set.
  void SetVersionNumber(unsigned version) { _version = version; }
  bool HasSameVersionNumber(const QORVisRenderingStyleSet& other) const { return _version == other._version; }

 private:
  QORVisRenderingStyleSet() = default;
  QORVisRenderingStyleSet(const QORVisRenderingStyleSet&) = default;
  ~QORVisRenderingStyleSet() override = default;

  std::deque<QORVisPLMRenderingStyleData> _styles;
  unsigned _version = 0;
};
