/*
 * Imposes one depth offset on a culling render while it is below the filter, and puts the former
 * one back afterwards. The former offset waits on the stack of filters, so nested filters undo
 * their settings in reverse order. Other renders get only what the base letter does.
 */
#include "filters/QORVisPolygonOffsetFilter.h"

#include <utility>

#include "filters/QORVisFiltersStack.h"
#include "filters/QORVisPublisher.h"
#include "filters/l_QORVisFilter.h"
#include "render/QORRepRender.h"

namespace {

// Bits of an offset that tell a culling render who sets it.
constexpr int Imposed = 1 << 29, Restored = 1 << 28;

struct Letter : l_QORVisFilter {
  explicit Letter(EPolyOffsetFilterMode mode) : mode(mode) {}

  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override {
    l_QORVisFilter::Push(render, stack);
    if (!render.IsACullingRender()) return;
    int offset;
    render.GetPolygonOffset(offset);
    stack.Save(offset);
    render.SetPolygonOffset(mode);
  }
  // Runs Push backwards: the offset was saved after the base's part, so it must come off before
  // it. A saved 0x20000001 goes back as 0x30000001, with both bits set.
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override {
    // What an outer filter imposed stays imposed.
    if (render.IsACullingRender()) render.SetPolygonOffset(stack.Restore<int>() | Restored);
    l_QORVisFilter::Pop(render, stack);
  }
  using l_QORVisFilter::IsFiltered;
  int IsFiltered(QORRep&, QORRender&) override { return 0; }
  HRESULT Publish(QORVisPublisher& publisher) override {
    return publisher.PublishSection("QORVisPolygonOffsetFilter");
  }

  EPolyOffsetFilterMode mode;
};

}  // namespace

QORVisPolygonOffsetFilter* QORVisPolygonOffsetFilter::Create(EPolyOffsetFilterMode mode) {
  return new QORVisPolygonOffsetFilter(mode);
}

QORVisPolygonOffsetFilter::QORVisPolygonOffsetFilter(EPolyOffsetFilterMode mode)
    : QORVisFilter(new Letter(mode)) {}
QORVisPolygonOffsetFilter::~QORVisPolygonOffsetFilter() = default;

int QORVisPolygonOffsetFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

void QORVisPolygonOffsetFilter::SetPolygonOffsetMode(EPolyOffsetFilterMode mode) {
  // The exchange yields the former mode, so setting the same one again notifies nobody.
  if (std::exchange(GetLetterAs<Letter>().mode, mode) != mode) NotifyChange();
}

void QORVisPolygonOffsetFilter::GetPolygonOffsetMode(EPolyOffsetFilterMode& mode) const {
  // With the bit added, a bare 1 is told as PolyOffsetOneStep, while 5 becomes 0x20000005 and
  // matches no mode.
  mode = EPolyOffsetFilterMode(GetLetterAs<Letter>().mode | Imposed);
  if (mode != PolyOffsetOneStep && mode != PolyOffsetTwoSteps) mode = PolyOffsetNone;
}
