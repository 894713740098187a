/*
 * Leaves reps out while the render is in its furtive pass, if the setting says so. The setting
 * lives in the letter, where the filter's setter writes it and IsFiltered reads it for a rep, so a
 * change needs no new push. Copies of the filter share it.
 */
#include "filters/QORVisFurtiveFilter.h"

#include <utility>

#include "filters/QORVisPublisher.h"
#include "filters/l_QORVisFilter.h"
#include "render/QORRender.h"

namespace {

struct Letter : l_QORVisFilter {
  explicit Letter(bool skips) : skips(skips) {}

  using l_QORVisFilter::IsFiltered;
  int IsFiltered(QORRep&, QORRender& render) override { return skips && render.GetFurtive(); }
  HRESULT Publish(QORVisPublisher& publisher) override {
    return publisher.PublishSection("QORVisFurtiveFilter");
  }

  bool skips;
};

}  // namespace

QORVisFurtiveFilter* QORVisFurtiveFilter::Create(bool skip) {
  return new QORVisFurtiveFilter(skip);
}

QORVisFurtiveFilter::QORVisFurtiveFilter(bool skip) : QORVisFilter(new Letter(skip)) {}
QORVisFurtiveFilter::~QORVisFurtiveFilter() = default;

int QORVisFurtiveFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

void QORVisFurtiveFilter::SetSkipDrawFurtive(bool skip) {
  // The exchange yields the old value, so setting true over true sends no notification.
  if (std::exchange(GetLetterAs<Letter>().skips, skip) != skip) NotifyChange();
}

void QORVisFurtiveFilter::GetSkipDrawFurtive(bool& skip) const {
  skip = GetLetterAs<Letter>().skips;
}
