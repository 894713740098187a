// The driver's computation of hidden lines, which the library finds as an extension of all reps.

#include <atomic>
#include <cmath>
#include <list>
#include <memory>
#include <tbb/task_arena.h>

#include "SoftBands.h"
#include "SoftHiddenLines.h"
#include "base/QORVizBaseCodeExtensionID.h"
#include "reps/QOR3DRep.h"
#include "silhouettes/QORHLRDisplayList.h"
#include "silhouettes/QORHLROutputMaker.h"
#include "silhouettes/QORHLRPlaneView.h"
#include "surfacic/QORServesAnyThread.h"
#include "threading/QORParallelFor.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Lines look as they do over shaded faces, but for what is imposed on the instance.
QORGraphicAttributeSet GetLook(QORGraphicAttributeSet own, const QORGraphicAttributeSet& instance,
                               unsigned imposed) {
  if (imposed & QORInheritColor) {
    constexpr uint32_t Color = 0xFF000000;
    // Only the top byte of the first word and the whole second word come from the instance; the
    // other bits of the first word stay the line's own.
    own = {(own.GetFirstWord() & ~Color) | (instance.GetFirstWord() & Color), instance.GetSecondWord()};
  }
  if (imposed & QORInheritThickness) own.TakeThickness(instance.GetThickness());
  if (imposed & QORInheritLineType) own.SetLineType(instance.GetLineType());
  own.SetType(QORTypeEdge);
  own.SetShowMode(0);  // bodies don't hide single elements
  return own;
}

// Lends the depth picture of a frame to the next one: it is large, and fresh pages are slow.
class PictureLoan {
 public:
  // The exchange takes the spare out, so of two frames at once the second finds null and makes a
  // picture of its own.
  PictureLoan() : picture(spare.exchange(nullptr)) {
    if (!picture) picture = std::make_unique<SoftRaster>(1, 1);
  }
  PictureLoan(const PictureLoan&) = delete;
  // Whatever spare another frame has left meanwhile is deleted, so at most one is kept.
  ~PictureLoan() { delete spare.exchange(picture.release()); }

  std::unique_ptr<SoftRaster> picture;

 private:
  static constinit inline std::atomic<SoftRaster*> spare = nullptr;
};

// Paints the faces of the instances into a depth picture, then tests their lines against it and
// hands the visible pieces to the output maker.
class SoftPlaneView final : public QORHLRPlaneView {
 public:
  void SetViewPoint(QOR3DViewpoint* viewpoint) override {
    // The base class wants it too; DoComputeHLR dereferences the copy, so this has to come before
    // it.
    QORHLRPlaneView::SetViewPoint(viewpoint);
    _viewpoint = viewpoint;
  }
  bool SetOrigin(const QORMathPoint& origin) override {
    _origin = origin;
    return true;
  }

 private:
  using Pieces = std::vector<SoftHiddenLines::Piece>;

  // decltype(auto) passes on just what the member returns, a reference included, which lets the
  // caller move from it.
  decltype(auto) Visit(SoftHiddenLines& lines, auto visit, int instance) const {
    return (lines.*visit)(*_displayList->GetInstanceRep(instance),
                          _displayList->GetInstancePosition(instance),
                          _displayList->GetInstanceClippingVolume(instance));
  }

  // Two passes that can't be merged: a line may be hidden by a face of an instance that comes
  // later, so the faces have to be in the picture before the first line is sought.
  void DoComputeHLR() override {
    if (!_outputMaker) return;
    const PictureLoan loan;
    SoftRaster& picture = *loan.picture;
    const SoftHiddenLines::Screen screen{_width, _height, _pixelRatio};
    SoftHiddenLines::Prepare(picture, *_viewpoint, screen);

    // Volumes change the state of the picture.
    const int count = _displayList->NbInstances();
    // Those with a clipping volume, or whose rep doesn't serve each thread, stay with the calling
    // thread and the first worker.
    std::vector<int> shared, others;
    for (int i = 0; i < count; ++i) {
      const bool isShared = _displayList->GetInstanceClippingVolume(i).empty() &&
                            QORServesAnyThread(*_displayList->GetInstanceRep(i));
      (isShared ? shared : others).push_back(i);
    }
    constexpr size_t LeastInstances = 32;  // for one processor
    // 100 shared instances make 100 / 32 = 3 workers, and fewer than 64 make one.
    const size_t workerCount =
        std::clamp<size_t>(shared.size() / LeastInstances, 1, tbb::this_task_arena::max_concurrency());
    std::list<SoftHiddenLines> workers;
    for (size_t i = 0; i < workerCount; ++i) workers.emplace_back(picture, *_viewpoint, screen, _origin);
    SortByDepth(shared);
    AddFaces(shared, workers, picture);
    SoftHiddenLines& lines = workers.front();
    for (const int i : others) Visit(lines, &SoftHiddenLines::AddFaces, i);
    // The last of the others may have left its volumes in place, which must not apply to the
    // search for lines.
    lines.SetVolumes({});

    std::vector<Pieces> pieces(count);
    // Not of bool, which packs neighbours into one byte that several threads would then write.
    // Here each instance has a slot of its own.
    std::vector<char> isRead(count);
    const auto findLines = [&](SoftHiddenLines& worker, int i) {
      pieces[i] = std::move(Visit(worker, &SoftHiddenLines::FindLines, i));
      isRead[i] = worker.HasRead();
    };
    std::atomic<size_t> next = 0;
    ForEachWorker(workers, [&](SoftHiddenLines& worker, size_t) {
      for (size_t i = 0; (i = next++) < shared.size();) {
        // A hidden instance counts as handled without a look at its lines; findLines replaces this
        // with what the worker says.
        isRead[shared[i]] = true;
        if (!IsHidden(worker, shared[i])) findLines(worker, shared[i]);
      }
    });
    for (const int i : others) findLines(lines, i);
    // The output maker is called from this thread alone and in the order of the instances,
    // whichever worker found the pieces.
    for (int i = 0; i < count; ++i) {
      if (!isRead[i]) _outputMaker->AddNonHandledRep(i);
      if (!pieces[i].empty()) Hand(pieces[i], i);
    }
  }

  bool IsHidden(SoftHiddenLines& lines, int instance) const {
    return lines.IsHidden(static_cast<const QOR3DRep&>(*_displayList->GetInstanceRep(instance)),
                          _displayList->GetInstancePosition(instance));
  }

  // What stands in front hides most of what comes later, which costs next to nothing then.
  void SortByDepth(std::vector<int>& instances) const {
    const QORMathVector sight(_viewpoint->GetSightDirection());
    std::vector<std::pair<float, int>> depths;
    for (const int i : instances) {
      const auto& rep = static_cast<const QOR3DRep&>(*_displayList->GetInstanceRep(i));
      const QORMathPoint center =
          _displayList->GetInstancePosition(i) * QORMathPoint(rep.GetBoundingElement().GetCenter());
      const auto depth = static_cast<float>(QORMathVector(center) * sight);
      // A depth that isn't a number would break the order that sorting relies on.
      depths.emplace_back(std::isfinite(depth) ? depth : 0, i);
    }
    std::ranges::sort(depths, [](const auto& a, const auto& b) { return a.first < b.first; });
    std::ranges::transform(depths, instances.begin(), &std::pair<float, int>::second);
  }

  static void ForEachWorker(std::list<SoftHiddenLines>& workers, auto&& work) {
    QORParallelFor(workers.size(), [&](size_t i) { work(*std::next(workers.begin(), i), i); });
  }

  // The nearest face counts, in whatever order they come. The fewer wait, the more is known of what hides
  // them.
  void AddFaces(const std::vector<int>& instances, std::list<SoftHiddenLines>& workers,
                SoftRaster& picture) const {
    constexpr size_t MostTriangles = 1 << 14;  // that one processor gathers at a time
    std::vector<SoftBands::Group> groups(workers.size());
    std::atomic<size_t> next = 0;
    // Each round ends with a drawn picture, so that IsHidden can drop more instances in the next
    // one.
    while (next < instances.size()) {
      ForEachWorker(workers, [&](SoftHiddenLines& worker, size_t number) {
        SoftBands::Group& group = groups[number];
        group.Begin(picture);
        worker.SetTaker(&group);
        // The size of the group is tested first: a full group must not draw a number, or that
        // instance would be lost to the other workers and rounds.
        for (size_t i = 0; group.GetTriangleCount() < MostTriangles && (i = next++) < instances.size();)
          if (!IsHidden(worker, instances[i])) Visit(worker, &SoftHiddenLines::AddFaces, instances[i]);
        // The groups end with this method, while the first worker goes on to add the faces of the
        // other instances.
        worker.SetTaker(nullptr);
      });
      SoftBands::Draw(picture, groups,
                      [] { return [](const auto&, const auto&) { return SoftRaster::Paint(); }; });
    }
  }

  void Hand(Pieces& pieces, int instance) {
    _outputMaker->StartNewResult();
    for (SoftHiddenLines::Piece& piece : pieces) {
      // Points are triples of coordinates, so 6 floats make 2 points.
      _outputMaker->CreateOutputVectors(0, static_cast<int>(piece.points.size() / 3), piece.points.data(),
                                        GetLook(piece.look, _displayList->GetInstanceAttribute(instance),
                                                _displayList->GetInstanceGasInheritanceMode(instance)),
                                        piece.kind, TessNone);
    }
    _outputMaker->StopCurrentResult();
  }

  QOR3DViewpoint* _viewpoint = nullptr;
  QORMathPoint _origin;
};

class SoftPlaneViewMaker final : public QORProtocolHLRPlaneView {
 public:
  QORVizBaseCodeExtensionID* GetID() const override;
  // A new view for each call; nothing here keeps hold of it.
  QORHLRPlaneView* GetPlaneView() override { return new SoftPlaneView; }
};

// It never ends.
auto* const makerID =
    new QORVizBaseCodeExtensionID("SoftPlaneView", "QORRep", QORProtocolHLRPlaneView::Protocol,
                                  []() -> QORVizBaseCodeExtension* { return new SoftPlaneViewMaker; });

QORVizBaseCodeExtensionID* SoftPlaneViewMaker::GetID() const {
  return makerID;
}

}  // namespace
