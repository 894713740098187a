#pragma once

#include "filters/QORVisFilter.h"

class QORGraphicAttributeSet;

// Acts where a rep above it imposes its colour, or the colour of its assembly. A mode is a
// QORInheritanceBit; its QOREndInheritance frees the reps below the filter from it.
class QOR_EXPORT QORVisGASInheritFilter : public QORVisFilter {
 public:
  static QORVisGASInheritFilter* Create();

  static constexpr unsigned _sQORVisGASInheritFilterType = 13;
  static unsigned GetFilterType() { return _sQORVisGASInheritFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  void SetColoInheritance(const QORGraphicAttributeSet& attributes, int mode);
  void SetASMInheritance(const QORGraphicAttributeSet& attributes, int mode);
  void GetColoInheritance(int& mode) const;
  void GetASMInheritance(int& mode) const;
  // Those of the colour when it imposes one; those of the assembly when it imposes these and ends the colour.
  HRESULT GetGASFilterAttribute(QORGraphicAttributeSet& attributes) const;

 protected:
  QORVisGASInheritFilter();
  ~QORVisGASInheritFilter() override;
};
