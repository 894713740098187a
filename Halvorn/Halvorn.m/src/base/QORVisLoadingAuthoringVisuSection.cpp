#include "base/QORVisLoadingAuthoringVisuSection.h"

#include <atomic>

static constinit std::atomic<int> openSections{0};

QORVisLoadingAuthoringVisuSection::QORVisLoadingAuthoringVisuSection() {
  ++openSections;
}

QORVisLoadingAuthoringVisuSection::~QORVisLoadingAuthoringVisuSection() {
  --openSections;
}

bool IsReadingAuthoringVisu() {
  return openSections != 0;
}
