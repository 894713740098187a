#include "filters/QORVisRepTypeFilter.h"

#include <string>

#include "filters/l_QORVisFilter.h"
#include "graph/QORRep.h"

namespace {

class Letter : public l_QORVisFilter {
 public:
  explicit Letter(const char* className) : _className(className ? className : "") {}

  int IsFiltered(QORRep& rep, QORRender&, VisFilteringEnums& reason) override {
    reason = VisFilteringEnums{};
    return !_className.empty() && rep.IsAKindOf(_className.c_str());
  }
  int IsFiltered(QORRep& rep, QORRender& render) override {
    VisFilteringEnums reason;
    return IsFiltered(rep, render, reason);
  }

 private:
  const std::string _className;
};

}  // namespace

QORVisRepTypeFilter::QORVisRepTypeFilter(const char* className) {
  Letter* const letter = new Letter(className);
  SetLetter(letter);
  letter->Release();
}

QORVisRepTypeFilter::~QORVisRepTypeFilter() = default;

QORVisRepTypeFilter* QORVisRepTypeFilter::Create(const char* className) {
  return new QORVisRepTypeFilter(className);
}

int QORVisRepTypeFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}
