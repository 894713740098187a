#pragma once

#include "System/QORExport.h"

// Lives while files are read for authoring: it sets the flag below and puts it back. Sections nest, and those
// of several threads may overlap.
class QOR_EXPORT QORVisLoadingAuthoringVisuSection {
 public:
  QORVisLoadingAuthoringVisuSection();
  QORVisLoadingAuthoringVisuSection(const QORVisLoadingAuthoringVisuSection&) = delete;
  QORVisLoadingAuthoringVisuSection& operator=(const QORVisLoadingAuthoringVisuSection&) = delete;
  ~QORVisLoadingAuthoringVisuSection();

 private:
  bool _previous;
};

QOR_EXPORT bool IsReadingAuthoringVisu();
QOR_EXPORT void SetIsReadingAuthoringVisu(bool reading);
