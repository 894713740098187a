/*
 * Limits drawing and picking below a filter to a rectangle of the picture. Push saves the render's
 * scissor, converts the viewport from pixels below the upper left corner to the render's frame,
 * which starts at the lower left, and narrows it to the scissor already active. Pop brings the
 * saved scissor back, so nested filters intersect. A picking render gets the same rectangle a
 * second time, measured from the top.
 */
#include "filters/QORVisViewportFilter.h"

#include <algorithm>

#include "filters/QORVisFiltersStack.h"
#include "filters/QORVisPublisher.h"
#include "filters/l_QORVisFilter.h"
#include "picking/QORPickingRender.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

struct Rectangle {
  int x, y, width, height;
};

// That of a render, from the lower left corner.
struct Scissor : Rectangle {
  // The coordinates mean something to the filter only while isActive is set.
  explicit Scissor(QORRepRender& render) { render.GetScissor(isActive, x, y, width, height); }

  unsigned char isActive;
};

float GetHeight(const QORSupport& support) {
  float width, height;
  support.GetWidthAndHeight(width, height);
  return height;
}

// Null for a render of another kind; the test of the meta object is what makes the static cast
// valid.
QORPickingRender* AsPicking(QORRepRender& render) {
  return render.GetMetaObject()->IsAKindOf(QORPickingRender::MetaObject())
             ? static_cast<QORPickingRender*>(&render)
             : nullptr;
}

struct Letter : l_QORVisFilter {
  explicit Letter(const Rectangle& viewport) : viewport(viewport) {}

  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override {
    const Scissor outer(render);
    // Comes before the early return because Pop restores a scissor in either case.
    stack.Save(outer);
    const QORSupport* const support = render.GetSupport();
    if (!support) return;

    QOR4x4Matrix matrix;
    render.GetCurrentMatrix(matrix);
    float zoom = 1;
    if (support->GetLetter().IsSubSupport())
      support->GetLetter().GetSubSupportData().GetZoomForDefaultSize(zoom);
    // The matrix moves just the corner. Width and height stay in pixels and change only with the
    // zoom.
    const QORMathPoint corner = matrix * QORMathPoint(viewport.x, viewport.y, 0);
    // Flips the vertical axis: on a support 600 high, a viewport at y 100 and 200 high starts at
    // 600 - (200 + 100) = 300 from below.
    double x = corner.x * zoom, y = GetHeight(*support) - (viewport.height + corner.y) * zoom;
    double width = viewport.width * zoom, height = viewport.height * zoom;
    if (outer.isActive) {
      Narrow(x, width, outer.x, outer.width);
      Narrow(y, height, outer.y, outer.height);
    }
    render.SetScissor(int(x), int(y), int(width), int(height));
    // Flips back with the numbers already narrowed and cut to whole pixels, so that picking covers
    // what is drawn: 600 - 300 - 200 = 100 from the top.
    if (QORPickingRender* const picking = AsPicking(render))
      picking->BeginPixelScissor(int(x), GetHeight(*support) - int(y) - int(height), int(width), int(height));
  }

  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override {
    // Without an outer scissor there is nothing to narrow down to, and the limit is lifted
    // altogether.
    if (const Scissor outer = stack.Restore<Scissor>(); outer.isActive)
      render.SetScissor(outer.x, outer.y, outer.width, outer.height);
    else
      render.UnsetScissor();
    // Without a support Push returned before it began a pixel scissor, so there is none to end.
    if (QORPickingRender* const picking = render.GetSupport() ? AsPicking(render) : nullptr)
      picking->EndDrawScissor();
  }

  HRESULT Publish(QORVisPublisher& publisher) override {
    return publisher.PublishSection("QORVisViewportFilter", [&] {
      publisher.PublishInt("X", viewport.x);
      publisher.PublishInt("Y", viewport.y);
      publisher.PublishInt("DX", viewport.width);
      publisher.PublishInt("DY", viewport.height);
    });
  }

  // Intersects two intervals. From 10 with size 50 and an outer one from 30 with size 100, the
  // result starts at 30 with size 30. Intervals that don't meet give size 0, never a negative one.
  static void Narrow(double& start, double& size, double outerStart, double outerSize) {
    const double end = std::min(start + size, outerStart + outerSize);
    start = std::max(start, outerStart);
    size = std::max(0.0, end - start);
  }

  Rectangle viewport;
};

}  // namespace

QORVisViewportFilter* QORVisViewportFilter::Create(int x, int y, int width, int height) {
  return new QORVisViewportFilter(x, y, width, height);
}

QORVisViewportFilter::QORVisViewportFilter(int x, int y, int width, int height)
    : QORVisFilter(new Letter({x, y, width, height})) {}
QORVisViewportFilter::~QORVisViewportFilter() = default;

int QORVisViewportFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

void QORVisViewportFilter::SetViewport(int x, int y, int width, int height) {
  GetLetterAs<Letter>().viewport = {x, y, width, height};
  NotifyChange();
}

void QORVisViewportFilter::GetViewport(int& x, int& y, int& width, int& height) const {
  const Rectangle& viewport = GetLetterAs<Letter>().viewport;
  x = viewport.x, y = viewport.y, width = viewport.width, height = viewport.height;
}
