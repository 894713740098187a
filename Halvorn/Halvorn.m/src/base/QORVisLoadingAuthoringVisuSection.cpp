/*
 * Sets a process-wide flag while sections are open. A mutex and a count let sections of several
 * threads close in any order; the last to close restores the value from before the first.
 */
#include "base/QORVisLoadingAuthoringVisuSection.h"

#include <atomic>
#include <mutex>

static constinit std::atomic<bool> isReading{false};
static constinit std::mutex sectionsMutex;
static constinit int openSections = 0;
// The last section to close puts this back, whichever was the first to open.
static constinit bool outsideSections = false;

QORVisLoadingAuthoringVisuSection::QORVisLoadingAuthoringVisuSection() {
  const std::lock_guard lock(sectionsMutex);
  const bool previous = isReading.exchange(true), isFirst = openSections++ == 0;
  if (isFirst) outsideSections = previous;
  // The first section stores true, so closing it early leaves the flag set for the others.
  _previous = isFirst || previous;
}

QORVisLoadingAuthoringVisuSection::~QORVisLoadingAuthoringVisuSection() {
  const std::lock_guard lock(sectionsMutex);
  isReading = --openSections == 0 ? outsideSections : _previous;
}

bool IsReadingAuthoringVisu() {
  return isReading;
}

void SetIsReadingAuthoringVisu(bool reading) {
  isReading = reading;
}
