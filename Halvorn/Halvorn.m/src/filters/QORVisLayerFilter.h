#pragma once

#include "filters/QORVisFilter.h"

// How the layers of a filter go with those of the filters around it, and with updates.
enum QORVisFilterMergeMode : int {
  QORVisFilterReplace = 0,           // only its own count
  QORVisFilterCombine = 1,           // what the outer ones hide stays hidden
  QORVisFilterCombineAndFollow = 2,  // the same, and an update replaces its own
  QORVisFilterReference = 3          // its own count, with those that the last update hides
};

// Hides the reps of chosen layers below it. Those with a layer outside 0 to 999 are always shown.
class QOR_EXPORT QORVisLayerFilter : public QORVisFilter {
 public:
  static constexpr int LayerCount = 1024;

  // One byte for each layer, non-zero where it is shown.
  static QORVisLayerFilter* Create(const unsigned char* shown, QORVisFilterMergeMode mode);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* filter);
  HRESULT QueryInterface(const GUID& iid, void** out) override;

  static constexpr unsigned _sQORVisLayerFilterType = 14;
  static unsigned GetFilterType() { return _sQORVisLayerFilterType; }
  int IsATypeOfFilter(unsigned type) const override;
  static constexpr unsigned char Kind = 155;
  unsigned char GetType() const override { return Kind; }

  void Modify(const unsigned char* shown, QORVisFilterMergeMode mode);
  // The layers that the application shows now; it concerns the two modes that follow them.
  void UpdateLayerFilter(const unsigned char* shown);
  // Unlike the others, these bytes are 1 where a layer is hidden. Updates of a reference don't show in them.
  void GetLayerFilter(unsigned char* hidden, QORVisFilterMergeMode& mode) const;
  void GetLayerFilter(unsigned char* hidden) const;

 protected:
  QORVisLayerFilter(const unsigned char* shown, QORVisFilterMergeMode mode);
  ~QORVisLayerFilter() override;
};
