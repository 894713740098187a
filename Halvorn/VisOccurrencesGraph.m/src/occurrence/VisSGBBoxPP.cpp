/*
 * Works out boxes of occurrences from the leaves up and keeps them as records on the nodes. A
 * cullable node is measured by drawing its rep into a render that only gathers a box; another node
 * joins the boxes of its sons and moves the result by its own matrix. A node that adds nothing to
 * its one son gets no record, so readers go through the lookup that descends to that son. The
 * render and the boxes of shared reps last from the first measure to the end of the update.
 */
#include "occurrence/VisSGBBoxPP.h"

#include <cmath>

#include "Math/QORMathTransformation.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "occurrence/VisSGMatrixFeature.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "support/QORSupport.h"

struct VisSGBBoxPPHandler::Box {
  // Starts inside out, so the first point sets both ends, and a box that got no point fails
  // IsFinite.
  double min[3] = {INFINITY, INFINITY, INFINITY}, max[3] = {-INFINITY, -INFINITY, -INFINITY};

  void Add(const auto& point) {
    const double coordinates[] = {point.x, point.y, point.z};
    for (int axis = 0; axis < 3; ++axis) {
      min[axis] = std::min(min[axis], coordinates[axis]);
      max[axis] = std::max(max[axis], coordinates[axis]);
    }
  }
  bool IsFinite() const {
    // Kept below the largest float, so that the corners stay finite when Store narrows them.
    const auto fits = [](double value) { return std::abs(value) < std::numeric_limits<float>::max(); };
    return std::ranges::all_of(min, fits) && std::ranges::all_of(max, fits);
  }
  Box operator*(const QOR4x4Matrix& matrix) const {
    Box moved;
    for (int corner = 0; corner < 8; ++corner) {
      // The bits of corner choose the ends: 5 takes max x, min y and max z. The box must be
      // finite, as infinity times a zero element gives NaN.
      moved.Add(matrix * QORMathPoint((corner & 1 ? max : min)[0], (corner & 2 ? max : min)[1],
                                      (corner & 4 ? max : min)[2]));
    }
    return moved;
  }
};

struct VisSGBBoxPPHandler::Measuring {
  static const QORSupport& Support() {
    static const QORSupport* const support = new QORSupport(100, 100, nullptr);
    return *support;
  }

  QOR3DBoundingBoxRender render{Support(), QORMathTransformation(), QOR3DBoundingBoxRender::BoxOnly, false};
  std::unordered_map<const QORRep*, Box> shared;  // a part is measured once, however often it occurs
};

// Rounded towards the bound, so that the box loses nothing.
static QORMathPointf Outward(const double (&corner)[3], float bound) {
  // 0.1 becomes the float 0.100000001, which serves as a max; as a min it steps down to
  // 0.099999994.
  const auto round = [=](double value) {
    const float nearest = static_cast<float>(value);
    return (bound > 0 ? nearest < value : nearest > value) ? std::nextafter(nearest, bound) : nearest;
  };
  return {round(corner[0]), round(corner[1]), round(corner[2])};
}

// A matrix ends the descent, since the box below it is in another frame than the one asked for.
const VisSGBBoxPP* VisSGBBoxPP::GetFirstBBox(const VisSGOccurrenceNode& node) {
  const VisSGOccurrenceNode* holder = &node;
  // The rep is asked for its matrix: while boxes are measured, the feature of a former one is still there.
  while (holder && !holder->HasPostProc(FeatureId))
    holder = holder->AliveSonsCount() == 1 && !VisSGMatrixHandler::GetLocalMatrix(*holder->GetSGNode())
                 ? holder->GetFirstAliveSon()
                 : nullptr;
  return holder ? static_cast<const VisSGBBoxPP*>(holder->GetPostProc(FeatureId)) : nullptr;
}

VisSGBBoxPPHandler::VisSGBBoxPPHandler(VisSGOccurrenceObserver& observer)
    : VisSGPostProcessHandler(observer, VisSGPostProcess_BBox, OnlyObservable) {}

// Defined here, where Measuring is complete, as unique_ptr needs for deleting it.
VisSGBBoxPPHandler::~VisSGBBoxPPHandler() = default;

void VisSGBBoxPPHandler::EndUpdate(const Context&) {
  // The shared boxes are keyed by bare pointers and hold only while the reps stay as they were
  // measured, so they must not outlast the update.
  _measuring.reset();
}

void VisSGBBoxPPHandler::ErasePostProcess(Node& node) {
  if (VisSGPostProcess* const record = node.RemovePostProc(GetPPShift()))
    static_cast<VisSGBBoxPP*>(record)->Destroy(GetObserver());
}

bool VisSGBBoxPPHandler::_UpdatePostProcess(const Context& context, Node& node) {
  IncrementCounters(false);
  if (node.IsCullable()) return Store(node, Measure(*node.GetSGNode()));
  Box box;
  size_t sons = 0;
  node.ForEachAliveSon([&](Node& son) {
    ++sons;
    // Dirty sons come first, or their former boxes would be joined.
    if (son.IsPostProcDirty(GetPPShift())) UpdatePostProcess(context, son);
    if (const VisSGBBoxPP* const own = VisSGBBoxPP::GetFirstBBox(son)) box.Add(own->min), box.Add(own->max);
  });
  // Matrices are brought up to date after this, so the rep is asked.
  const QOR4x4Matrix* const matrix = VisSGMatrixHandler::GetLocalMatrix(*node.GetSGNode());
  if (matrix && box.IsFinite()) return Store(node, box * *matrix);
  // A rep that isn't world scalable keeps a record even with one son.
  if (sons >= 2 || !node.GetSGNode()->IsWorldScalable()) return Store(node, box);
  ErasePostProcess(node);
  return true;
}

auto VisSGBBoxPPHandler::Measure(QORRep& rep) -> Box {
  if (!_measuring) _measuring = std::make_unique<Measuring>();
  // Binds by position, so the two fields of Measuring must keep their number and order.
  auto& [render, shared] = *_measuring;
  if (const auto known = shared.find(&rep); known != shared.end()) return known->second;
  // The render is reused, and without this the box of the former rep would be joined to this one.
  render.Reset();
  rep.ComputeIfInvalid();
  rep.Draw(render, 1);
  Box box;
  if (QORMathPoint min, max; SUCCEEDED(render.GetBoundingBox(min, max))) box.Add(min), box.Add(max);
  if (GetObserver().GetOccurrencesNodes(rep)->InstancesCount() > 1) shared.emplace(&rep, box);
  return box;
}

bool VisSGBBoxPPHandler::Store(Node& node, const Box& box) {
  auto* record = static_cast<VisSGBBoxPP*>(node.GetPostProc(GetPPShift()));
  // A single point counts as no extent, but a flat box, where only min z equals max z, is kept.
  // The result then tells whether a record was taken away.
  if (!box.IsFinite() || std::ranges::equal(box.min, box.max)) {
    ErasePostProcess(node);
    return record;
  }
  if (!record) node.AddPostProc(record = VisSGBBoxPP::Create(GetObserver()));
  record->min = Outward(box.min, -INFINITY);
  record->max = Outward(box.max, INFINITY);
  return true;
}
