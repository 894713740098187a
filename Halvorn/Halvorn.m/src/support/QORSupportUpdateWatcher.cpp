/*
 * Keeps one bag above each kind of root bag, and in each bag a mask of the derived products that
 * are out of date. Refresh hangs the current roots below the bags. A change further down then
 * reaches SetInvalid or HearOfEdit, which set bits unless the watcher is locked, and SetUpToDate
 * clears a bit once its product is made. IsUpToDate asks all bags, so one stale bag is enough for
 * a no. Products that show looks must also match the material revision noted when they were made.
 */
#include "support/QORSupportUpdateWatcher.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <initializer_list>
#include <vector>

#include "System/QORNewOrThrow.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "graph/QORBagChildren.h"
#include "graph/QOREditWatch.h"
#include "graph/QORGraphRevision.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "reps/QOR3DFinalBagRep.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Answers 0 outside 0 to 31, where the shift would be undefined. Such a product matches no mask
// and so counts as up to date.
uint32_t BitOf(int product) {
  return product >= 0 && product < 32 ? 1u << product : 0;
}

// What shows more of the scene than its bounds.
constexpr uint32_t ShowsLooks =
    1u << QORSupportUpdateWatcher::Sprites | 1u << QORSupportUpdateWatcher::RayTracingGeometry;

}  // namespace

class QORSupportUpdateWatcher::WatchBag final : public QOR3DFinalBagRep, public QOREditWatch {
 public:
  WatchBag(const QORSupportUpdateWatcher& watcher, std::initializer_list<int> products) : _watcher(watcher) {
    for (const int product : products) _watched |= BitOf(product);
    _outOfDate = _watched;
    // A path that a host makes of all bags above a part leads through here.
    QOR3DBoundingSphere everything;
    everything.SetInfinite();
    SetBoundingElement(everything);
  }

  // Has no bounds to recompute, so that it hears of every change.
  void SetInvalid() override {
    if (_watcher._locks == 0) SetOutOfDate(_watched);
  }
  void HearOfEdit() override {
    if (_watcher._locks == 0) SetOutOfDate(_outOfDate | (_watched & ShowsLooks));
  }
  int IsInvalid() override { return 0; }
  // The children are only watched.
  void Destroy() override {
    // Puts the looks out of date first, which takes back the listener that SetOutOfDate may have
    // counted for this bag.
    SetOutOfDate(_watched);
    Empty();
    QOR3DFinalBagRep::Destroy();
  }

  void Watch(const std::vector<QORRep*>& roots) {
    // Only an added root calls for SetInvalid. When one has merely gone, the sizes differ and the
    // children are just replaced.
    const bool isNew = std::ranges::any_of(roots, [this](QORRep* root) { return _children.Find(root) < 0; });
    if (!isNew && _children.Size() == std::ssize(roots)) return;
    QORBagChildren::Empty(*this, _children);  // which is no edit
    for (QORRep* const root : roots) AddChildren(*root);
    if (isNew) SetInvalid();
  }

  void SetUpToDate(int product, bool upToDate) {
    SetOutOfDate(upToDate ? _outOfDate & ~BitOf(product) : _outOfDate | (_watched & BitOf(product)));
  }
  bool IsUpToDate(int product) const { return !(_outOfDate & BitOf(product)); }

 private:
  // While what shows looks is out of date already, edits are no news.
  void SetOutOfDate(uint32_t products) {
    // The bag counts as one listener while at least one watched product that shows looks is up to
    // date. In the main bag 0x27F means all out of date. Making the sprites clears bit 0, which
    // leaves 0x27E and calls CountListener(1); the next edit sets the bit again and calls
    // CountListener(-1).
    const bool listened = ~_outOfDate.exchange(products) & _watched & ShowsLooks,
               listens = ~products & _watched & ShowsLooks;
    if (listened != listens) CountListener(listens ? 1 : -1);
  }

  const QORSupportUpdateWatcher& _watcher;
  uint32_t _watched = 0;
  std::atomic<uint32_t> _outOfDate{0};
};

QORSupportUpdateWatcher::QORSupportUpdateWatcher()
    : _bags{QOROrThrow(new WatchBag(*this, {0, 1, 2, 3, 4, 5, 6, 9})),
            QOROrThrow(new WatchBag(*this, {7, 10})), QOROrThrow(new WatchBag(*this, {0, 9}))} {}

QORSupportUpdateWatcher::~QORSupportUpdateWatcher() {
  for (WatchBag* const bag : _bags) bag->Destroy();
}

void QORSupportUpdateWatcher::Refresh(const list<QORViewpoint>& viewpoints) {
  std::vector<QORRep*> roots[KindCount];
  for (QORViewpoint* const viewpoint : viewpoints) {
    const QOR3DViewpoint* const main = QOR3DViewpoint::AsMain(viewpoint);
    if (!main) continue;
    roots[Main].push_back(main->GetBag());
    roots[Highlight].push_back(main->GetBagMultiColorHighlight());
    roots[Highlight].push_back(main->GetBagHighlight());
    roots[Dialog].push_back(main->GetBagDialog());
  }
  for (int kind = 0; kind < KindCount; ++kind) _bags[kind]->Watch(roots[kind]);
}

void QORSupportUpdateWatcher::SetDefaultMaterial(QORGraphicMaterial* material) {
  constexpr unsigned BelowAll = VisMaterialApplication::NoLayer + 1;
  WatchBag& bag = *_bags[Main];
  if (bag.GetGraphicMaterial() == material) return;
  bag.RemoveAllMaterialApplication();
  if (material) bag.AddMaterialApplication(QORMaterialApplication(material, 1, BelowAll));
}

void QORSupportUpdateWatcher::SetUpToDate(int product, bool upToDate) {
  // A bag that doesn't watch the product is left unchanged. Products 0 and 9 are watched by both
  // the main and the dialog bag.
  for (WatchBag* const bag : _bags) bag->SetUpToDate(product, upToDate);
  // The mask test also keeps the index within _materials, as only 0 and 6 pass it.
  if (upToDate && BitOf(product) & ShowsLooks) _materials[product] = QORGraphRevision::Materials.Get();
}

bool QORSupportUpdateWatcher::IsUpToDate(int product) const {
  return std::ranges::all_of(_bags, [product](const WatchBag* bag) { return bag->IsUpToDate(product); }) &&
         (!(BitOf(product) & ShowsLooks) || _materials[product] == QORGraphRevision::Materials.Get());
}

void QORSupportUpdateWatcher::Lock() {
  ++_locks;
}

void QORSupportUpdateWatcher::Unlock() {
  if (_locks > 0) --_locks;
}
