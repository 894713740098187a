/*
 * Gathers what a rep shows into entries, each a primitive with a look, a number of copies and
 * perhaps a placement. The constructor has the rep fill them through Add or AddTree, then puts the
 * set-aside parts of split primitives behind them. Each entry stores the running total of copies,
 * which is how Find turns an index into an entry. Moved copies are made only when GetPrimitive
 * asks.
 */
#include "reps/QORRepGeometry.h"

#include <algorithm>
#include <utility>

#include "geometry/QOR4x4Matrix.h"
#include "graph/QORBagNesting.h"
#include "primitives/QORGraphicPrimitive.h"
#include "primitives/QORMadePrimitives.h"
#include "reps/QOR3DRep.h"
#include "reps/QORMapOnce.h"

QORRepGeometry::QORRepGeometry(QOR3DRep& rep) : _rep(rep) {
  // First, since mapping may move the vertices that are listed next.
  QORMapBeforeReading(rep);
  rep.ListGeometry(*this);
  for (Entry& more : std::exchange(_further, {})) Append(std::move(more));
}

void QORRepGeometry::Add(Primitive primitive, const QORGraphicAttributeSet& look) {
  Add(std::move(primitive), look, 1, nullptr);
}

void QORRepGeometry::Add(Primitive primitive, const QORGraphicAttributeSet& look, size_t copies,
                         Placement placement) {
  // An entry without copies would repeat the end of the one before it.
  if (!primitive || copies == 0) return;
  std::vector<Primitive> shown;
  // When nothing is listed for it, the primitive stays as it is.
  if (!QORIsReadable(*primitive)) shown = QORListShown(*primitive);
  if (!shown.empty()) primitive = std::move(shown[0]);
  for (size_t i = 1; i < shown.size(); ++i)
    _further.push_back({std::move(shown[i]), look, copies, placement});
  Append({std::move(primitive), look, copies, std::move(placement)});
}

// Entries of 1 and 3 copies get the ends 1 and 4.
void QORRepGeometry::Append(Entry entry) {
  entry.end = _count += entry.end;
  _entries.push_back(std::move(entry));
}

void QORRepGeometry::AddTree(QOR3DRep& top) {
  AddTree(top, QOR4x4Matrix());
}

void QORRepGeometry::AddTree(QOR3DRep& top, const QOR4x4Matrix& outer) {
  const QORBagNesting nesting;
  if (nesting.IsTooDeep()) return;
  void* state = nullptr;
  top.StartIterationOnChildren(state);
  // A state after the start means there are children; then only they are listed, not the rep
  // itself.
  const bool hasChildren = state;
  const QOR4x4Matrix* const own = top.GetPlacement();
  for (QORRep* child = nullptr; SUCCEEDED(top.GetNextChild(state, child));)
    if (auto* const shape = QORSysDynamicCast<QOR3DRep>(child)) AddTree(*shape, own ? *own * outer : outer);
  top.EndIterationOnChildren(state);
  if (hasChildren) return;

  const QORRepGeometry leaf(top);
  _isIncomplete |= leaf._isIncomplete;
  size_t start = 0;
  for (const Entry& entry : leaf._entries) {
    // Turns running totals back into numbers: ends 1 and 4 give 1 and 3 copies.
    const size_t copies = entry.end - std::exchange(start, entry.end);
    Placement placement = entry.placement;
    if (!outer.IsIdentity())
      placement = [inner = std::move(placement), outer](size_t copy, QOR4x4Matrix& matrix) {
        // The inner placement comes first, then the outer one; nowhere stays nowhere.
        if (inner && !inner(copy, matrix)) return false;
        matrix = matrix * outer;
        return true;
      };
    Add(QORHold(entry.primitive.get()), entry.look, copies, std::move(placement));
  }
}

auto QORRepGeometry::Find(size_t index) const -> const Entry* {
  // The first end above the index: with ends 1 and 4, index 2 finds the second entry, of which it
  // is copy 1.
  const auto found = std::ranges::upper_bound(_entries, index, {}, &Entry::end);
  return found != _entries.end() ? &*found : nullptr;
}

auto QORRepGeometry::GetPrimitive(size_t index) const -> Primitive {
  const Entry* const entry = Find(index);
  if (!entry) return nullptr;
  // Without a placement this is the listed primitive itself, not a copy.
  if (!entry->placement) return QORHold(entry->primitive.get());
  const size_t start = entry == _entries.data() ? 0 : entry[-1].end;
  QOR4x4Matrix matrix;
  return entry->placement(index - start, matrix) ? QORMakeMoved(*entry->primitive, matrix) : nullptr;
}

const QORGraphicPrimitive* QORRepGeometry::GetModel(size_t index) const {
  const Entry* const entry = Find(index);
  return entry ? entry->primitive.get() : nullptr;
}

QORGraphicAttributeSet QORRepGeometry::GetLook(size_t index) const {
  const Entry* const entry = Find(index);
  return entry ? entry->look : QORGraphicAttributeSet();
}

void QORRepGeometry::ReportLoss() const {
  // Plain QOR3DRep objects and reps without a positive radius aren't reported.
  if (!_isIncomplete || _rep.GetMetaObject() == QOR3DRep::MetaObject() ||
      !(_rep.GetBoundingElement().GetRadius() > 0))
    return;
  QORReportUnread(_rep.IsA());
}
