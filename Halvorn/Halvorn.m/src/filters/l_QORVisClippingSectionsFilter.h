#pragma once

#include "filters/l_QORVisFilter.h"
#include "sections/QORVisProfileSectionManager.h"

// The sections that a filter cuts with, as the zones they leave. Renders do the cutting.
class QOR_EXPORT l_QORVisClippingSectionsFilter : public l_QORVisFilter {
 public:
  l_QORVisClippingSectionsFilter() = default;

  QORVisProfileSectionManager& GetSectionManager() { return _sectionManager; }

  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override;
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override;

 protected:
  ~l_QORVisClippingSectionsFilter() override;

 private:
  QORVisProfileSectionManager _sectionManager;
};
