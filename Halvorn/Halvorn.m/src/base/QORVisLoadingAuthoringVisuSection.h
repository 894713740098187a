#pragma once

#include "System/QORExport.h"

// Lives while files are read for authoring. Sections nest, also those of several threads.
class QOR_EXPORT QORVisLoadingAuthoringVisuSection {
 public:
  QORVisLoadingAuthoringVisuSection();
  QORVisLoadingAuthoringVisuSection(const QORVisLoadingAuthoringVisuSection&) = delete;
  QORVisLoadingAuthoringVisuSection& operator=(const QORVisLoadingAuthoringVisuSection&) = delete;
  ~QORVisLoadingAuthoringVisuSection();
};

QOR_EXPORT bool IsReadingAuthoringVisu();
