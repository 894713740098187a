/*
 * Switches a render's z mode for the reps below a filter and puts the former one back behind them.
 * The former mode waits on the filters' stack and not in the letter, so nested filters each
 * restore what they found.
 */
#include "filters/QORVisZModeFilter.h"

#include "filters/QORVisFiltersStack.h"
#include "filters/QORVisPublisher.h"
#include "filters/l_QORVisFilter.h"
#include "render/QORRepRender.h"

namespace {

struct Letter : l_QORVisFilter {
  explicit Letter(int zMode) : zMode(zMode) {}

  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override {
    l_QORVisFilter::Push(render, stack);
    // Has to be saved before the next line overwrites it. Pop reads it back as an int, so both
    // must keep to that type.
    stack.Save(render.IsAllElementInZMode());
    render.SetAllElementInZMode(zMode);
  }
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override {
    // Runs before the base's Pop, mirroring the order in Push.
    render.SetAllElementInZMode(stack.Restore<int>());
    l_QORVisFilter::Pop(render, stack);
  }
  using l_QORVisFilter::IsFiltered;
  // Leaves nothing out; the filter affects only what hides what.
  int IsFiltered(QORRep&, QORRender&) override { return 0; }
  HRESULT Publish(QORVisPublisher& publisher) override {
    return publisher.PublishSection("QORVisZModeFilter");
  }

  int zMode;
};

}  // namespace

QORVisZModeFilter* QORVisZModeFilter::Create(int zMode) {
  return new QORVisZModeFilter(zMode);
}

QORVisZModeFilter::QORVisZModeFilter(int zMode) : QORVisFilter(new Letter(zMode)) {}
QORVisZModeFilter::~QORVisZModeFilter() = default;

int QORVisZModeFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

void QORVisZModeFilter::SetZMode(int zMode) {
  GetLetterAs<Letter>().zMode = zMode;
  NotifyChange();
}

void QORVisZModeFilter::GetZMode(int& zMode) const {
  zMode = GetLetterAs<Letter>().zMode;
}
