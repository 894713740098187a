#pragma once

#include <functional>
#include <vector>

#include "System/QORExport.h"

class QORGraphicPrimitive;
class QORRender;
class QORVizPrimitive;
class QORVizVertexBuffer;

// Which elements of a list have to be shown to a render: all, but when a long list is picked only those that
// may be hit.
//   const QORNearElements near(render, owner, count, [&](int i) { return QORNearElements::Element(…); });
//   for (int i = near.From(0); i < count; i = near.From(i + 1)) …
// Behind it are boxes around the elements, which last until somebody forgets the owner of the list, or until
// the vertices change. Reps are forgotten when they clear their draw information.
class QOR_EXPORT QORNearElements {
 public:
  struct Element {
    Element() = default;
    Element(const QORVizPrimitive* primitive, const QORVizVertexBuffer* buffer);
    explicit Element(const QORGraphicPrimitive& gp);

    // None for elements of kinds that are always shown.
    const QORVizPrimitive* primitive = nullptr;
    const QORVizVertexBuffer* buffer = nullptr;
    bool isInEdition = false;
  };

  template <class GetElement>
  QORNearElements(QORRender& render, const void* owner, int count, const GetElement& getElement) {
    if (count >= LeastCount) Find(render, owner, count, getElement);
  }

  // The first one with at least this number; beyond all when there is none.
  int From(int number) const { return _areAllNear ? number : FindFrom(number); }

  static void Forget(const void* owner);
  static void Forget(const QORVizVertexBuffer& buffer);

 private:
  static constexpr int LeastCount = 16;

  int FindFrom(int number) const;
  void Find(QORRender& render, const void* owner, int count, const std::function<Element(int)>& getElement);

  bool _areAllNear = true;
  std::vector<unsigned> _near;
};
