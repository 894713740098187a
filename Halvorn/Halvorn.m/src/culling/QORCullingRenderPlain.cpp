// The short way of most of a scene into the display list.

#include <algorithm>
#include <array>
#include <atomic>
#include <climits>
#include <mutex>
#include <thread>
#include <utility>

#include "Engine/VKLKernel.h"
#include "System/QORGetEnv.h"
#include "System/QORHolder.h"
#include "culling/QORCullingRender.h"
#include "culling/QORDisplayList.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "filters/QORVisClippingFilter.h"
#include "geometry/QOR3DViewport.h"
#include "graph/QORBagNesting.h"
#include "materials/QORGraphicMaterial.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DLeafRep.h"
#include "reps/QOR3DLineRep.h"
#include "reps/QORFetchAhead.h"
#include "reps/QORPlainReps.h"
#include "support/QORSupport.h"
#include "surfacic/QORServesAnyThread.h"
#include "surfacic/QORSurfacicRep.h"
#include "threading/QORParallelFor.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// A face, and nothing but faces and lines with it.
bool HasOnlyShapes(const QOR3DCustomRep& part) {
  // The class is named in the calls to bypass virtual dispatch. That holds because DrawPlain has
  // checked that the part is exactly of this class.
  const int count = part.QOR3DCustomRep::GetGPSize();
  QORGraphicAttributeSet first;
  if (count != 0) part.QOR3DCustomRep::GetAttribut(0, first);
  if (first.GetType() < QORTypeSkin) return false;
  for (int i = 0; i < count; ++i) {
    const QORGraphicPrimitive& gp = *part.QOR3DCustomRep::GetGP(i);
    // The first primitive must be a face; lines are accepted from the second on.
    if (!QORIsExactly<QOR3DFaceGP>(gp) && (i == 0 || !QORIsExactly<QOR3DLineGP>(gp))) return false;
  }
  return true;
}

// As the default one does.
bool ShowsOnlyAttributes(const QORGraphicMaterial& material) {
  QORGraphicMaterialType type;
  material.GetMaterialType(type);
  return type == QORGASLookMaterial && QORIsExactly<QORGraphicMaterial>(material);
}

// How many reps a render visits before it lets others help, and how many a helper visits in one go. There are
// more ranges than processors, as they differ in length.
constexpr int AloneAtFirst = 8192, HelpAtMost = 1 << 18, MostRanges = 256;
// What lies deeper is left to the main render, which has the larger stack.
constexpr size_t DeepestHelp = 100;

// The count may be 0 where the system doesn't tell it; MayShare then refuses, as it asks for more
// than 1.
int GetProcessorCount() {
  static const int count = static_cast<int>(std::thread::hardware_concurrency());
  return count;
}

// A rep finds its outlines with tables of its own, and two threads may meet at one that has several places.
QORMutex& GetOutlineMutex(const QORRep& rep) {
  static constinit std::array<QORMutex, 64> mutexes;
  constexpr size_t RepSize = 256;
  // The address picks the mutex, so a rep has the same one in every thread: address 0x10000 gives
  // 256 % 64 = 0, and 0x10100 gives 1. Reps that share one merely wait for each other.
  return mutexes[reinterpret_cast<uintptr_t>(&rep) / RepSize % mutexes.size()];
}

// Its records stand around what it cuts, and no rep asks for it.
bool CutsByPlanes(const QORVisFilter* filter) {
  return filter && QORIsExactly<QORVisClippingFilter>(*filter);
}

}  // namespace

void QORCullingRender::PushFilter(QORVisFilter* filter) {
  // Clipping by planes doesn't count, so it leaves the plain way open; any other filter, even a
  // null one, closes it in TakesPlainReps. PopFilter must apply the same test, or the count would
  // drift.
  _filterCount += !CutsByPlanes(filter);
  QORRepRender::PushFilter(filter);
}

void QORCullingRender::PopFilter(QORVisFilter* filter) {
  _filterCount -= !CutsByPlanes(filter);
  QORRepRender::PopFilter(filter);
}

bool QORCullingRender::HasPlainViewMode() const {
  constexpr int SpecialModes =
      QORViewHiddenLines | QORViewRayTracing | QORViewWithoutAxes | QORViewWithoutPoints;
  return !(_viewMode & SpecialModes) && _viewMode & (QORViewFaces | QORViewEdges);
}

bool QORCullingRender::TakesPlainParts() const {
  // Exactly this class, since the plain way calls several methods by class name and would pass by
  // the overrides of a derived render.
  return QORIsExactly<QORCullingRender>(*this) && HasPlainViewMode() && !(_viewMode & QORViewOutlines);
}

bool QORCullingRender::TakesPlainReps() const {
  static const bool shufflesParts = QORGetEnv("VisShuffleCustomRepGPs") != nullptr;
  return TakesPlainParts() && !shufflesParts && _displayList && _showSpace && _filterCount == 0 &&
         !_layersFilter && _filterViewModeState == 0 && _annotationCounter == 0 && _renderingStyleIndex < 0 &&
         !_dialogMode && !_mainDialog && _outlineMode == 0 && !_nestsInBackground && !_rayTracingFilter &&
         !_testsOcclusion && !_isSlaveWindow && !IsCaptured() && !VKL::IsDrawOrderActivated() &&
         !QORHasClippingBox(*this) && !vImplDrawableUtils::IsDrawInformationForced() &&
         !vImplDrawableUtils::IsCompiledPathForced(*this);
}

void QORCullingRender::DrawPlainReps(const list<QORRep>& reps, int inside) {
  // A render that may not share gets a count it won't use up. The outer count is put back at the
  // end, so a nested call doesn't spend it.
  const int outer = std::exchange(_plainLeft, MayShare() ? AloneAtFirst : INT_MAX);
  ForgetCutSide();
  DrawPlainRange(reps, 0, INT_MAX, inside);
  _plainLeft = outer;
}

// Here, so that it costs next to nothing for each rep.
bool QORCullingRender::IsInterrupted() const {
  return _isInterruptible && _support->GetInterruptDraw();
}

void QORCullingRender::DrawPlainRange(const list<QORRep>& reps, int first, int end, int inside) {
  // The size is read again each time, as drawing may change the list; this also lets callers pass
  // INT_MAX as the end.
  for (int i = first; i < end && i < reps.Size() && !IsInterrupted(); ++i) {
    if (--_plainLeft < 0) {
      // The count stays negative, so the loops of all bags around this one return as well, and
      // HelpWith sees that the range wasn't finished.
      if (_range) return;
      constexpr int FewestToShare = 4;
      const int last = std::min(end, reps.Size());
      // Sharing takes over the rest of this list, from the current rep on. With fewer than 4 left
      // the render goes on alone, but the count is below 0 now, so a longer list further down is
      // shared at once.
      if (last - i >= FewestToShare) return ShareReps(reps, i, last, inside);
    }
    QORFetchAhead(reps, i);
    QORRep* const rep = reps[i];
    if (!rep || DrawPlain(*rep, inside)) continue;
    if (_range) {
      LeaveRep(*rep, inside);
      continue;
    }
    // The usual way reads the matrix stack of the render, so the waiting ones must be on it first.
    EnterMatrices();
    rep->Draw(*this, inside);
  }
}

// False for a rep that has to be drawn in the usual way.
bool QORCullingRender::DrawPlain(QORRep& rep, int inside) {
  // Exact classes only: a derived one may draw differently, and the calls by class name below
  // would miss that.
  const bool isBag = QORIsExactly<QOR3DBagRep>(rep), isLine = QORIsExactly<QOR3DLineRep>(rep),
             isBody = QORIsExactly<QORSurfacicRep>(rep);
  if (!isBag && !isLine && !isBody && !QORIsExactly<QOR3DCustomRep>(rep)) return false;
  QOR3DRep& part = static_cast<QOR3DRep&>(rep);
  if (!QORIsPlain(part)) return false;
  if (_viewMode & QORViewMaterials &&
      !(isBody ? static_cast<QORSurfacicRep&>(part).QORSurfacicRep::GetIsValidTC()
               : part.QOR3DRep::GetIsValidTC()))
    return false;

  const bool isInstance = !isBag && _viewMode & QORViewHiddenLines;
  if (isInstance && (isLine || isBody || !HasOnlyShapes(static_cast<QOR3DCustomRep&>(part)))) return false;

  const bool hasOutlines = !isBag && _viewMode & QORViewOutlines;
  std::unique_lock<QORMutex> lock;
  // Held until the rep is done. Bags don't take it, so a helper never descends into children while
  // it holds one.
  if (_range && hasOutlines) lock = std::unique_lock(GetOutlineMutex(rep));
  // The refusal comes before any state is changed, so LeaveRep can hand the rep on as if it hadn't
  // been touched.
  if (_range && !MayHelpWith(part)) return false;

  const QOR3DBoundingSphere& sphere = std::as_const(part).GetBoundingElement();
  // FindSide and the size test look at the matrices. Within a bag that lies wholly in view, and
  // without model culling, neither needs them.
  if (!inside || _modelCulling != 0) EnterMatrices();
  const QORBallSide side = inside ? QORBallSide::Inside : FindSide(sphere);
  // True means "dealt with", also for a rep that isn't seen; false would send it through the usual
  // way.
  if (side == QORBallSide::Outside) return true;
  QORCullingRender::SetCurrentAttribute(part.GetRepGAS());
  if (!isLine && _modelCulling != 0 && QORRender::IsToSmall(sphere)) return true;
  // Engines draw some of them.
  if (_ignoreCompiledRep && FilterRepresentation(rep)) return true;
  SetCurrentRep(&rep);
  const QORBallSide outerCutSide = _cutSide;
  // Once a bag is wholly inside or outside the cuts, so is what it holds, and nothing below it is
  // tested again. The outer answer returns before the method ends.
  if (outerCutSide == QORBallSide::Between) {
    EnterMatrices();
    _cutSide = FindCutSide(sphere);
  }
  if (hasOutlines) BeginRep(rep);
  const bool isShaded = (_viewMode & (QORViewFaces | QORViewOutlines)) == QORViewFaces;
  if (isBag) {
    const int isWhole = side == QORBallSide::Inside;
    QORCullingRender::SetInside(isWhole);
    DrawPlainBag(static_cast<QOR3DBagRep&>(part), isWhole);
    QORCullingRender::SetInside(inside);
  } else if (!isBody && !isInstance && !isShaded) {
    EnterMatrices();
    part.DrawShading(*this, inside);
  } else if (isLine) {
    if (_currentElementType == QORVizTransparentElements) EnterMatrices();
    if (QORGraphicPrimitive* const line = static_cast<QOR3DLineRep&>(part).QOR3DLineRep::GetGeomElement(0))
      line->Draw(*this);
  } else if (isBody) {
    EnterMatrices();
    QORCullingRender::SetInside(side == QORBallSide::Inside);
    static_cast<QORSurfacicRep&>(part).DrawElements(*this);
    QORCullingRender::SetInside(inside);
  } else if (isInstance) {
    EnterMatrices();
    AddPlainPart(part);
  } else {
    DrawPlainPart(static_cast<QOR3DCustomRep&>(part));
  }
  if (hasOutlines) EndRep();
  _cutSide = outerCutSide;
  SetCurrentRep(nullptr);
  if (_ignoreCompiledRep) EndFilterRepresentation(rep);
  return true;
}

bool QORCullingRender::MayHelpWith(QOR3DRep& rep) const {
  // _bags holds the bags that this helper is in at the moment, so its size is the depth below the
  // shared list.
  if (QORIsExactly<QOR3DBagRep>(rep)) return _bags.size() < DeepestHelp;
  if (QORIsExactly<QORSurfacicRep>(rep)) return static_cast<QORSurfacicRep&>(rep).HasOnly(QORServesAnyThread);
  if (QORIsExactly<QOR3DLineRep>(rep))
    return QORServesAnyThread(static_cast<QOR3DLineRep&>(rep).QOR3DLineRep::GetGeomElement(0));
  return QORServesAnyThread(rep);
}

void QORCullingRender::DrawPlainBag(QOR3DBagRep& bag, int inside) {
  // Helpers alone keep this path: LeaveRep stores it with a rep, so that the main render can find
  // its way back to the same frame.
  if (_range) _bags.push_back(&bag);
  VisitPlainBag(bag, [&] { DrawPlainRange(*bag.QOR3DBagRep::GetChildren(), 0, INT_MAX, inside); });
  if (_range) _bags.pop_back();
}

void QORCullingRender::VisitPlainBag(QOR3DBagRep& bag, auto&& visit) {
  const QORBagNesting nesting;
  if (nesting.IsTooDeep()) return;
  QOR4x4Matrix* const matrix = bag.GetMatrix();
  const bool isMoved = matrix && !matrix->IsIdentity();
  if (!isMoved) return visit();

  const QORGraphicAttributeSet attributes = _currentAttribute;
  // The display list gets the matrix at once, as records depend on it; the stack of the render
  // gets it only when EnterMatrices is called.
  _displayList->PushMatrix(*matrix, true);
  _normalColumn = nullptr;
  _waitingMatrices.push_back(matrix);
  visit();
  // EnterMatrices moves all waiting matrices at once. An empty list therefore means that this one
  // is on the real stack and must be popped there; otherwise it is still the last of those that
  // wait.
  if (_waitingMatrices.empty())
    QORRepRender::PopMatrix(this);
  else
    _waitingMatrices.pop_back();
  _displayList->PopMatrix();
  _normalColumn = nullptr;
  QORCullingRender::SetCurrentAttribute(attributes);
}

// Nobody looks at the matrices of most parts: they cost a product each, and wait until somebody does.
void QORCullingRender::EnterMatrices() {
  // From the outermost inwards, as each is multiplied by those before it.
  for (QOR4x4Matrix* const matrix : _waitingMatrices) QORRepRender::PushMatrix(*matrix);
  _waitingMatrices.clear();
}

void QORCullingRender::DrawPlainPart(const QOR3DCustomRep& part) {
  for (size_t i = 0; i < part.GetSlots().size(); ++i) {  // a primitive may change its rep
    constexpr size_t Ahead = 4;
    // The span is fetched anew in each round, and the attributes are copied, because a primitive
    // that was drawn may have changed the slots.
    const std::span<const QORGPSlot> slots = part.GetSlots();
    if (i + Ahead < slots.size()) __builtin_prefetch(slots[i + Ahead].gp);
    const QORGraphicAttributeSet attributes = slots[i].attributes;
    QORGraphicPrimitive& gp = *slots[i].gp;
    if (!IsDrawable(attributes, static_cast<int>(i)) || attributes.GetShowMode() || IsCutAway()) continue;
    // Of faces and edges, only transparent ones ask where they are.
    const bool isShape = QORIsExactly<QOR3DFaceGP>(gp) || QORIsExactly<QOR3DEdgeGP>(gp);
    if (!isShape || _currentElementType == QORVizTransparentElements) EnterMatrices();
    gp.Draw(*this);
  }
}

// Large scenes. Each thread has a helper that records ranges of reps as passages. Between these lie the reps
// that the main render has to visit.

// Those visited before it may take it out of the scene.
struct QORCullingRender::LeftRep {
  QORHolder<QORRep> rep;
  int inside;
  std::vector<QORHolder<QOR3DBagRep>> bags;  // around it, below the list that is shared
  std::vector<QORDisplayList::Passage> before;
};

// What a helper made of one range. Its records are strung together as the passages before each
// left rep and those after the last one.
struct QORCullingRender::SharedRange {
  int first, end;
  bool isDone = false;  // else it is given back
  const QORDisplayList* sheet = nullptr;
  std::vector<LeftRep> left;
  std::vector<QORDisplayList::Passage> last;
};

bool QORCullingRender::MayShare() const {
  // A helper has a range and so never shares in turn.
  return !_range && !(_viewMode & QORViewHiddenLines) &&
         (!_currentMaterial || ShowsOnlyAttributes(*_currentMaterial)) && !_currentVisMaterial &&
         !_ignoreCompiledRep && !GetGPUStorageManager() && GetProcessorCount() > 1;
}

std::unique_ptr<QORCullingRender> QORCullingRender::MakeHelper() const {
  return std::make_unique<QORCullingRender>(*_support);
}

void QORCullingRender::ShareReps(const list<QORRep>& reps, int first, int end, int inside) {
  // Helpers start from the top matrix of this render, which would lack those still waiting.
  EnterMatrices();
  const int count = end - first, rangeCount = std::min(count, MostRanges);
  std::vector<SharedRange> ranges(rangeCount);
  for (int i = 0; i < rangeCount; ++i) {
    // Each range ends where the next begins, so none is skipped or visited twice: 1000 reps in 256
    // ranges give 0 to 3, 3 to 7 and so on. The product is taken in 64 bits, as it could exceed an
    // int.
    ranges[i].first = first + static_cast<int>(int64_t{count} * i / rangeCount);
    ranges[i].end = first + static_cast<int>(int64_t{count} * (i + 1) / rangeCount);
  }

  // Helpers copy the view, which would only now work out its scale.
  if (const QORViewpoint* const view = GetUnmovedViewpoint(); view && view->Is3D())
    static_cast<const QOR3DViewpoint*>(view)->GetInverseMatrix().GetScaling();
  const size_t helperCount = std::min(rangeCount, GetProcessorCount());
  while (_helpers.size() < helperCount) _helpers.push_back(MakeHelper());
  std::atomic<int> next = 0, visited = 0;
  {
    // Whatever is thrown, they give back what they borrow.
    const struct Help {
      // Its destructor runs when the block ends, normally or by an exception, before the passages
      // are put together below. These lie in the sheets, which belong to the display list.
      const std::vector<std::unique_ptr<QORCullingRender>>& helpers;
      ~Help() {
        for (const auto& helper : helpers) helper->EndHelp();
      }
    } help{_helpers};
    for (size_t i = 0; i < helperCount; ++i) _helpers[i]->BeginHelp(*this, _displayList->GetSheet(i));
    QORParallelFor(helperCount, [&](size_t index) {
      QORCullingRender& helper = *_helpers[index];
      // The shared counter gives each range to exactly one helper; a quick one simply takes more
      // of them.
      for (int i; (i = next++) < rangeCount;) {
        helper.HelpWith(ranges[i], *this, reps, inside);
        if (ranges[i].isDone) visited += HelpAtMost - helper._plainLeft;
      }
    });
  }

  // Ranges are gone through in their own order, not in that of their completion, so the records
  // stand as if one render had made them.
  for (const SharedRange& range : ranges) {
    if (!range.isDone) {
      // A range that was given back is drawn from its beginning, since its passage was dropped.
      // With a fresh count it may be shared again in smaller pieces.
      _plainLeft = AloneAtFirst;
      DrawPlainRange(reps, range.first, range.end, inside);
      continue;
    }
    for (const LeftRep& left : range.left) {
      // First what was recorded ahead of the left rep, then the rep itself: this keeps its place
      // among its neighbours.
      _displayList->AppendPassages(*range.sheet, left.before);
      _plainLeft = AloneAtFirst;
      DrawLeftRep(left, 0);
    }
    _displayList->AppendPassages(*range.sheet, range.last);
  }
  _normalColumn = nullptr;
  // The lists around this one are worth a try, but not that of each little bag.
  constexpr int Worthwhile = 2048, MostVainShares = 16;
  // With 0 left, the next rep of a list around this one triggers sharing at once. After every 16th
  // vain attempt in a row the render first works alone for longer: 16384 reps after 16, 32768
  // after 32, up to 8192 << 12, which still fits an int.
  _plainLeft = 0;
  if (visited >= Worthwhile)
    _vainShares = 0;
  else if (++_vainShares % MostVainShares == 0)
    _plainLeft = AloneAtFirst << std::min(_vainShares / MostVainShares, 12);
}

void QORCullingRender::BeginHelp(const QORCullingRender& main, QORDisplayList& sheet) {
  *this = main;
  // This must follow the copy above, which brought the display list of the main render along.
  _displayList = &sheet;
  // The views are borrowed.
  ChangeViewpoint(main.GetUnmovedViewpoint());
  ChangeViewport(main.GetUnmovedViewport());
  const QOR4x4Matrix* const top = main.GetTopMatrix();
  if (!top) return;
  // The top matrix already holds the product of all those below, so one entry replaces the whole
  // stack of the main render.
  QOR4x4Matrix matrix = *top;
  QORRepRender::PushMatrix(matrix);
  if (main.GetMatrixToViews() != top)
    PlaceViews(main.GetUnmovedViewpoint(), main.GetUnmovedViewport(), main.GetMatrixToViews());
}

// Works from any point, even if an exception left matrices on the stack or bags open.
void QORCullingRender::EndHelp() {
  while (GetMatrixDepth() != 0) QORRepRender::PopMatrix(this);
  ChangeViewpoint(nullptr);
  ChangeViewport(nullptr);
  _waitingMatrices.clear();
  _bags.clear();
  _displayList = nullptr;
  _range = nullptr;
}

void QORCullingRender::HelpWith(SharedRange& range, const QORCullingRender& main, const list<QORRep>& reps,
                                int inside) {
  _displayList->BeginPassage(*main._displayList);
  // The state is set anew for each range, since the one before left its own behind. Matrices
  // aren't, as visits to bags leave the stack as they found it.
  _currentAttribute = main._currentAttribute;
  _currentElementType = main._currentElementType;
  _currentVertexBuffer = main._currentVertexBuffer;
  _inside = main._inside;
  _cutSide = main._cutSide;
  _normalColumn = nullptr;
  SetCurrentRep(nullptr);
  _range = &range;
  _plainLeft = HelpAtMost;
  DrawPlainRange(reps, range.first, range.end, inside);
  // A negative count means that the helper gave up, either because it used up its visits or
  // because LeaveRep told it to.
  range.isDone = _plainLeft >= 0;
  range.sheet = _displayList;
  if (range.isDone)
    range.last = _displayList->EndPassage();
  else
    _displayList->DropPassage();
}

// Where most are left, the way through here is the longer one.
void QORCullingRender::LeaveRep(QORRep& rep, int inside) {
  constexpr int FewestBetween = 16, MostAtFirst = 8;
  const int visited = HelpAtMost - _plainLeft, count = static_cast<int>(_range->left.size());
  // With 8 reps left, fewer than 8 * 16 = 128 visits make the helper give the range back; from 128
  // on it continues.
  if (count >= MostAtFirst && visited < count * FewestBetween) {
    // DrawPlainRange finds the count below 0 at the next rep and returns.
    _plainLeft = -1;
    return;
  }
  std::vector<QORHolder<QOR3DBagRep>> bags;
  for (QOR3DBagRep* const bag : _bags) bags.push_back(QORHold(bag));
  // Cutting the passage here separates the records before the rep from those after it. The holders
  // keep the rep and its bags alive until the main render gets to them.
  _range->left.push_back({QORHold(&rep), inside, std::move(bags), _displayList->CutPassage()});
}

// Goes down through the bags one by one and sets their attributes and matrices, as the helper had
// them when it left the rep.
void QORCullingRender::DrawLeftRep(const LeftRep& left, size_t depth) {
  if (depth < left.bags.size()) {
    QOR3DBagRep& bag = *left.bags[depth];
    QORCullingRender::SetCurrentAttribute(bag.GetRepGAS());
    return VisitPlainBag(bag, [&] { DrawLeftRep(left, depth + 1); });
  }
  const int outerInside = _inside;
  QORCullingRender::SetInside(left.inside);
  // The plain way is tried once more, since this render has no range, and what kept a helper away
  // needn't stop it.
  if (!DrawPlain(*left.rep, left.inside)) {
    EnterMatrices();
    left.rep->Draw(*this, left.inside);
  }
  QORCullingRender::SetInside(outerInside);
}
