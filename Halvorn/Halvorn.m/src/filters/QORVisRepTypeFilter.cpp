/*
 * Filters out the reps of one class, named by a string, and of the classes derived from it; the
 * letter asks each rep by IsAKindOf.
 */
#include "filters/QORVisRepTypeFilter.h"

#include <string>

#include "filters/l_QORVisFilter.h"
#include "graph/QORRep.h"

namespace {

class Letter : public l_QORVisFilter {
 public:
  explicit Letter(const char* className) : _className(className ? className : "") {}

  using l_QORVisFilter::IsFiltered;
  int IsFiltered(QORRep& rep, QORRender&) override {
    // A null name was stored as an empty one, and then no rep is filtered.
    return !_className.empty() && rep.IsAKindOf(_className.c_str());
  }
  HRESULT Publish(QORVisPublisher&) override { return S_OK; }

 private:
  // A copy, so the caller's string may go after construction.
  const std::string _className;
};

}  // namespace

QORVisRepTypeFilter::QORVisRepTypeFilter(const char* className) : QORVisFilter(new Letter(className)) {}

QORVisRepTypeFilter::~QORVisRepTypeFilter() = default;

QORVisRepTypeFilter* QORVisRepTypeFilter::Create(const char* className) {
  return new QORVisRepTypeFilter(className);
}

int QORVisRepTypeFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}
