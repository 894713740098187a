/*
 * Multiplies the render's alpha ratio by the filter's value on the way into a bag and puts the old
 * ratio back on the way out. The ratio waits on the filters stack meanwhile, so nested filters
 * must be popped in reverse order.
 */
#include "filters/QORVisAlphaFilter.h"

#include "filters/QORVisFiltersStack.h"
#include "filters/QORVisPublisher.h"
#include "filters/l_QORVisFilter.h"
#include "render/QORRepRender.h"

namespace {

struct Letter : l_QORVisFilter {
  explicit Letter(float alpha) : alpha(alpha) {}

  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override {
    // Saved rather than divided out later, which an alpha of 0 would make impossible. A filter of
    // 0.5 inside another of 0.5 gives 0.25.
    stack.Save(render.GetAlphaFilterRatio());
    render.SetAlphaFilterRatio(render.GetAlphaFilterRatio() * alpha);
  }
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override {
    render.SetAlphaFilterRatio(stack.Restore<float>());
  }
  using l_QORVisFilter::IsFiltered;
  // Fading never leaves a rep out, not even at an alpha of 0.
  int IsFiltered(QORRep&, QORRender&) override { return 0; }
  HRESULT Publish(QORVisPublisher& publisher) override {
    return publisher.PublishSection("QORVisAlphaFilter");
  }

  float alpha;
};

}  // namespace

QORVisAlphaFilter* QORVisAlphaFilter::Create(float alpha) {
  return new QORVisAlphaFilter(alpha);
}

QORVisAlphaFilter::QORVisAlphaFilter(float alpha) : QORVisFilter(new Letter(alpha)) {}
QORVisAlphaFilter::~QORVisAlphaFilter() = default;

int QORVisAlphaFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

void QORVisAlphaFilter::SetAlphaFilterValue(float alpha) {
  GetLetterAs<Letter>().alpha = alpha;
  NotifyChange();
}

void QORVisAlphaFilter::GetAlphaFilterValue(float& alpha) const {
  alpha = GetLetterAs<Letter>().alpha;
}
