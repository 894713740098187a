/*
 * Gathers the leaves that a computation of hidden lines will read, each with the clipping volumes
 * that still matter to it. Volumes are pushed and popped around the additions, and a 3D rep is
 * tested against those in force when it arrives.
 */
#include "silhouettes/QORHLRDisplayList.h"

#include <algorithm>

#include "reps/QOR3DRep.h"
#include "silhouettes/QORSpareStorage.h"

QORHLRDisplayList::QORHLRDisplayList() : _instances(QORSpareStorage<Instance>::Take()) {}

QORHLRDisplayList::~QORHLRDisplayList() {
  QORSpareStorage<Instance>::Give(std::move(_instances));
}

void QORHLRDisplayList::PushClippingVolume(QORVisHLRClippingVolume* volume) {
  if (volume) _current.emplace_back(volume);
}

void QORHLRDisplayList::PopClippingVolume() {
  if (!_current.empty()) _current.pop_back();
}

void QORHLRDisplayList::AddInstance(QORRep* rep, const QOR4x4Matrix& position,
                                    const QORGraphicAttributeSet& attributes, unsigned gasMode,
                                    const QORModelIdentificator* modelId, unsigned viewNumber) {
  if (!rep) return;
  std::vector<QORHandler<QORVisHLRClippingVolume>> volumes;
  if (rep->IsA3DRep()) {
    for (const auto& volume : _current) {
      // A volume that gives no verdict counts as cutting. With three in force, a rep inside the
      // first, across the second and outside the third is not added; without the third it is kept
      // with the second alone.
      int place = QORVisHLRClippingVolume::AcrossOrUnknown;
      volume->Visibility(static_cast<QOR3DRep*>(rep), &position, place);
      if (place == QORVisHLRClippingVolume::Outside) return;
      if (place == QORVisHLRClippingVolume::AcrossOrUnknown) volumes.push_back(volume);
    }
  }
  _instances.emplace_back(rep, position, attributes, modelId, gasMode, viewNumber, std::move(volumes));
}

void QORHLRDisplayList::RemoveInstance(unsigned index) {
  if (index < _instances.size()) _instances.erase(_instances.begin() + index);
}

void QORHLRDisplayList::Clear() {
  QORSpareStorage<Instance>::Empty(_instances);
  _current.clear();
}

unsigned QORHLRDisplayList::GetNbViews() const {
  unsigned last = 0;
  for (const Instance& instance : _instances) last = std::max(last, instance.viewNumber);
  // The number 0 counts too: views 1 and 2 give 3, and an empty list gives 1.
  return last + 1;
}

void QORHLRDisplayList::SetInstanceClippedRep(unsigned index, QORRep* rep) {
  // Copies of the list share the clipped rep, so it is destroyed with the last of them.
  _instances[index].clippedRep = std::shared_ptr<QORRep>(rep, [](QORRep* clipped) {
    if (clipped) clipped->Destroy();
  });
}
