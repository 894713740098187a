#include "filters/QORVisContextFilter.h"

#include "System/QORHandler.h"
#include "filters/l_QORVisFilter.h"
#include "graph/QORRep.h"

namespace {

class Letter : public l_QORVisFilter {
 public:
  explicit Letter(bool negative) : _negative(negative) {}

  using l_QORVisFilter::IsFiltered;
  int IsFiltered(QORRep& rep, QORRender&) override { return _negative && rep.GetNbParents() != 0; }

 private:
  const bool _negative;
};

}  // namespace

QORVisContextFilter::QORVisContextFilter(unsigned negativeMode) : _negativeMode(negativeMode) {
  SetLetter(QORHandler<l_QORVisFilter>::Adopt(new Letter(negativeMode != 0)));
}

QORVisContextFilter::~QORVisContextFilter() = default;

QORVisContextFilter* QORVisContextFilter::Create(unsigned negativeMode) {
  return new QORVisContextFilter(negativeMode);
}

int QORVisContextFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}
