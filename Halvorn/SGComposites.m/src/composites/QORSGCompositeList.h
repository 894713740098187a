#pragma once

#include <algorithm>

#include "composites/QORSGCompositeRing.h"

// What rings do with their composites.
class QORSGCompositeList {
 public:
  using Ptr = QORCompositeTPtr<QORSGComposite>;

  auto begin() const { return _composites.begin(); }
  auto end() const { return _composites.end(); }
  size_t size() const { return _composites.size(); }

  void Add(Ptr composite) { _composites.push_back(std::move(composite)); }
  bool Remove(const Ptr& composite) {
    const auto found = std::ranges::find(_composites, composite);
    if (found == _composites.end()) return false;
    _composites.erase(found);
    return true;
  }

  // By an identifier or a tag; null without one.
  QORSGComposite* Find(const auto& trait) const {
    for (const Ptr& composite : _composites) {
      if (composite->IsTraitSupported(trait)) return composite.Get();
    }
    return nullptr;
  }

  // False when the visitor stopped.
  bool Traverse(QORSGTraverse<Ptr>& visitor) { return std::ranges::all_of(_composites, std::ref(visitor)); }
  bool Traverse(QORSGConstTraverse<Ptr>& visitor) const {
    return std::ranges::all_of(_composites, std::ref(visitor));
  }

  // The ring ends: the composites lose their owner.
  void Dismiss() {
    RingDeletingTraverse dismiss;
    Traverse(dismiss);
    _composites.clear();
  }

 private:
  std::vector<Ptr> _composites;
};
