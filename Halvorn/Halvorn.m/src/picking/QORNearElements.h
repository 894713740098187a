#pragma once

#include <functional>
#include <span>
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
    // What lies between points, of three floats each.
    Element(const float* points, size_t count) : points(points, 3 * count) {}

    // None of these for elements of kinds that are always shown.
    std::span<const float> points;
    const QORVizPrimitive* primitive = nullptr;
    const QORVizVertexBuffer* buffer = nullptr;
    bool isInEdition = false;
  };

  // Of a list with fewer elements than the last argument all are near.
  template <class GetElement>
  QORNearElements(QORRender& render, const void* owner, int count, const GetElement& getElement,
                  int leastCount = 16) {
    if (count >= leastCount) Find(render, owner, count, getElement);
  }

  // The first one with at least this number; beyond all when there is none.
  int From(int number) const { return _areAllNear ? number : FindFrom(number); }

  static void Forget(const void* owner);
  static void Forget(const QORVizVertexBuffer& buffer);

 private:
  int FindFrom(int number) const;
  void Find(QORRender& render, const void* owner, int count, const std::function<Element(int)>& getElement);

  bool _areAllNear = true;
  std::vector<unsigned> _near;
};
