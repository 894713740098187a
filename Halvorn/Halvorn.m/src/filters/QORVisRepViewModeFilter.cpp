/*
 * Gives the reps below a filter a view mode for as long as the filter is on a render's way. The
 * mode lives in the letter, which hands it to the render in Push and takes it back in Pop. Changes
 * go through SetRepViewMode, so what a render gets has been through the check for valid modes.
 */
#include "filters/QORVisRepViewModeFilter.h"

#include "filters/QORVisPublisher.h"
#include "filters/l_QORVisFilter.h"
#include "graph/QORVizViewModes.h"
#include "render/QORRepRender.h"

namespace {

class Letter : public l_QORVisFilter {
 public:
  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override {
    l_QORVisFilter::Push(render, stack);
    render.SetFilterRepViewMode(viewMode);
  }
  // Undoes Push in reverse order: the render gives up the mode before the base class does its
  // part.
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override {
    render.UnSetFilterRepViewMode();
    l_QORVisFilter::Pop(render, stack);
  }
  using l_QORVisFilter::IsFiltered;
  // Leaves nothing out, since the mode changes how reps look and not whether they are met.
  int IsFiltered(QORRep&, QORRender&) override { return 0; }
  HRESULT Publish(QORVisPublisher& publisher) override {
    return publisher.PublishSection("QORVisRepViewModeFilter");
  }

  int viewMode = 0;
};

}  // namespace

QORVisRepViewModeFilter::QORVisRepViewModeFilter(int viewMode) : QORVisFilter(new Letter) {
  // Goes through the setter so that a mode given at creation is checked like a later one.
  SetRepViewMode(viewMode);
}

QORVisRepViewModeFilter::~QORVisRepViewModeFilter() = default;

QORVisRepViewModeFilter* QORVisRepViewModeFilter::Create(int viewMode) {
  return new QORVisRepViewModeFilter(viewMode);
}

int QORVisRepViewModeFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

int QORVisRepViewModeFilter::SetRepViewMode(int viewMode) {
  const int valid = QORVizGetValidRepFilterViewMode(viewMode, 1, 0);
  GetLetterAs<Letter>().viewMode = valid;
  NotifyChange();
  return valid;
}

void QORVisRepViewModeFilter::GetRepViewMode(int& viewMode) const {
  viewMode = GetLetterAs<Letter>().viewMode;
}
