#pragma once

#include "filters/QORVisFilter.h"

// Spares the reps below it while the view moves: they are not picked, and a render engine does not draw them.
class QOR_EXPORT QORVisDynamicModeFilter : public QORVisFilter {
 public:
  enum ERenderEngine : int { DisplayLists = 1, RenderEngine = 2 };
  enum EDynamicMode : int { Unchanged = 0, NoPick = 1, NoPickNoShow = 2 };

  static QORVisDynamicModeFilter* Create();

  static constexpr unsigned _sQORVisDynamicModeFilterType = 11;
  static unsigned GetFilterType() { return _sQORVisDynamicModeFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  HRESULT GetREDynamicMode(ERenderEngine engine, EDynamicMode& mode) const;

 protected:
  QORVisDynamicModeFilter();
  ~QORVisDynamicModeFilter() override;
};
