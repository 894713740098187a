#include "filters/l_QORVisClippingVolumesFilter.h"

#include <algorithm>

#include "filters/QORVisClippingVolume.h"
#include "render/QORRepRender.h"

l_QORVisClippingVolumesFilter::~l_QORVisClippingVolumesFilter() {
  for (QORVisClippingVolume* volume : _volumes) volume->Release();
}

bool l_QORVisClippingVolumesFilter::AddVolume(QORVisClippingVolume* volume) {
  if (!volume || std::ranges::count(_volumes, volume)) return false;
  volume->AddRef();
  _volumes.push_back(volume);
  return true;
}

void l_QORVisClippingVolumesFilter::Push(QORRepRender& render, QORVisFiltersStack&) {
  if (!_volumes.empty()) render.AddClippingVolumes(this);
}

void l_QORVisClippingVolumesFilter::Pop(QORRepRender& render, QORVisFiltersStack&) {
  if (!_volumes.empty()) render.RemoveClippingVolumes(this);
}
