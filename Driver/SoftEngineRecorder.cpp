/*
 * Records chosen occurrences of a scene into the display list of a SoftEngineBlock, with the
 * bounds, frame names and level ranges that tell later whether the recording still holds. Record
 * opens the view, DrawBelow descends from the root to the units, and DrawUnit draws each of them.
 * Meanwhile the overridden render hooks report back through members such as _sag and _movesFreely,
 * which DrawUnit sets before the draw and reads after it. Move refreshes bounds without a new
 * recording. FillStreams works through the vertex assemblies that recordings have gathered, and
 * PrepareBodies relies on the show space that BeginView has read.
 */
#include "SoftEngineRecorder.h"

#include <algorithm>
#include <cmath>

#include "SoftEngineBlock.h"
#include "SoftStreams.h"
#include "base/QORVizStaticCodeExtension.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vDrawableData.h"
#include "drawinfo/vIDrawable.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORInsideHidden.h"
#include "mesh/QORBodyReplay.h"
#include "occurrence/VisSGMatrixFeature.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "picking/VisSGUniqueOccurrenceIDHandler.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DRep.h"
#include "reps/QORMapOnce.h"
#include "reps/QORPlainReps.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCurvedPipeRep.h"
#include "shapes/QOR3DCylinderGP.h"
#include "shapes/QOR3DCylinderRep.h"
#include "surfacic/QORServesAnyThread.h"
#include "surfacic/QORSurfacicRep.h"
#include "threading/QORParallelFor.h"
#include "viewpoint/QOR3DViewpoint.h"

SoftEngineRecorder::SoftEngineRecorder(const QORSupport& support, QORVisGPUStorageManager& storages)
    : VisSGOccurrenceRender(support, true) {
  SetGPUStorageManager(&storages);
  SetEnableVDrawInfo(true);
}

VisSGOccurrenceNode& SoftEngineRecorder::GetUnit(VisSGOccurrenceNode& node) {
  VisSGOccurrenceNode* unit = &node;
  for (VisSGOccurrenceNode* bag = node.GetFather(); bag; bag = bag->GetFather()) {
    // The climb goes on to the root, so the outermost bag that doesn't draw all its sons wins,
    // whatever the bags below it answer.
    if (!DrawsAllSons(*bag)) unit = bag;
  }
  return *unit;
}

// Views.

void SoftEngineRecorder::BeginView(QOR3DViewpoint& viewpoint) {
  _viewpoint = &viewpoint;
  _showSpace = viewpoint.IsShowSpace();
  // Record has already set the block's own list. Views that are begun without a block fill a list
  // of their own instead.
  if (!_block) viewpoint.SetDisplayListToFill(&_nothing);
  BeginDraw(viewpoint, 0);
}

void SoftEngineRecorder::EndView() {
  EndDraw(*_viewpoint);
  // The same choice as in BeginView, so _block must not change between the two calls.
  _viewpoint->GetFilledDisplayList().RemoveItem(_block ? &_block->displayList : &_nothing);
}

bool SoftEngineRecorder::HasOtherLevels(const SoftEngineBlock& block) const {
  return std::ranges::any_of(block.levels, [&](const SoftEngineBlock::Levels& levels) {
    // The world sag is divided by the scale to compare it in the frame of the rep: with scale 2, a
    // sag of 0.5 counts as 0.25 and stays within a range from 0.1 to 0.3. The upper end is
    // excluded, so the range {0, 0} fits no sag and always asks for a new recording. The qualified
    // call bypasses the override, which would change _sag.
    const float sag = VisSGOccurrenceRender::Get3DModelSag(block.units[levels.unit].sphere) / levels.scale;
    return !(sag >= levels.range.first && sag < levels.range.second);
  });
}

// Recording.

void SoftEngineRecorder::Record(SoftEngineBlock& block, QOR3DViewpoint& viewpoint,
                                const VisSGOccurrenceObserver& observer, VisSGOccurrenceNode& root,
                                Nodes units) {
  *block.isStale = false;
  block.displayList.Reset();
  if (_last) block.displayList.ReserveAs(*_last);
  _last = &block.displayList;
  block.parts.clear();
  block.units.assign(units.size(), {});
  block.hasMoved = false;
  block.levels.clear();
  // Set before BeginView, which looks at it, and cleared only after EndView.
  _block = &block;
  _units = units;
  _observer = &observer;
  viewpoint.SetDisplayListToFill(&block.displayList);
  BeginView(viewpoint);
  const size_t assemblyCount = _assemblies.size();
  const bool transparent = ViewMode(QORViewTransparent);
  if (transparent) ImposeTransparency(true);
  // Whatever lies below one matrix can be taken as a whole, also where no part has a matrix of its own.
  static const QOR4x4Matrix identity;
  // A full block of 1000 units gives 16 groups, the last with 40 units. Each group descends from
  // the root anew, so a bag whose units fall into two groups is entered twice.
  constexpr size_t Share = 64;
  for (Nodes rest = units; !rest.empty(); rest = rest.subspan(std::min(Share, rest.size()))) {
    _displayList->PushMatrix(identity, true);
    DrawBelow(root, rest.first(std::min(Share, rest.size())));
    _displayList->PopMatrix();
  }
  if (transparent) ImposeTransparency(false);
  SetBounds(block);
  block.isSeen = Sees(block.sphere);
  // Streams are filled ahead only for blocks in sight, so the assemblies that this recording added
  // are dropped again. Those of earlier blocks stay.
  if (!block.isSeen) _assemblies.resize(assemblyCount);
  EndView();
  _block = nullptr;
}

static bool IsTube(const QORRep& rep) {
  return QORIsExactly<QOR3DCylinderRep>(rep) || QORIsExactly<QOR3DCurvedPipeRep>(rep);
}

static bool ServesAnyThread(const QORRep& rep) {
  // The general check is not asked about the tube itself but about its last level. The levels
  // before it must be plain cylinders or curved pipes, or missing: of four levels, 0 to 2 are
  // tested in the loop.
  if (!IsTube(rep)) return QORServesAnyThread(rep);
  const auto& tube = static_cast<const QOR3DTubeRep&>(rep);
  for (int level = 0; level < tube.GetNumLod() - 1; ++level) {
    const QORGraphicPrimitive* const gp = tube.GetCurvedGeomElement(level);
    if (gp && !QORIsExactly<QOR3DCylinderGP>(*gp) && !QORIsExactly<QOR3DCurvedPipeGP>(*gp)) return false;
  }
  return QORServesAnyThread(tube.GetLastLod());
}

// Those that will be drawn would each compute their draw information then, one after the other.
void SoftEngineRecorder::PrepareBodies(Nodes units) const {
  if (!_showSpace) return;
  const auto isHidden = [](const VisSGOccurrenceNode* node) {
    while (node && node->GetSGNode() && !node->GetSGNode()->GetRepGAS().GetShowMode())
      node = node->GetFather();
    // The climb stops at a node whose show mode isn't zero or that has no rep, and both count as
    // hidden. Only a climb that gets past the root finds the unit shown.
    return node != nullptr;
  };
  // Materials of single faces may yet compute coordinates.
  const auto isBody = [](QORRep& rep) {
    return IsTube(rep) ||
           (QORIsExactly<QORSurfacicRep>(rep) && !static_cast<QORSurfacicRep&>(rep).HasGeomFaceMaterials());
  };
  std::vector<QOR3DRep*> bodies;
  for (VisSGOccurrenceNode* const unit : units) {
    QORRep* const rep = unit->GetSGNode();
    if (rep && isBody(*rep) && !vImplDrawableUtils::GetRepDrawInformation(*rep, 0) && !isHidden(unit) &&
        ServesAnyThread(*rep)) {
      // Done here for one rep after the other, before all bodies are handed over together.
      QORMapBeforeReading(*rep);
      bodies.push_back(static_cast<QOR3DRep*>(rep));
    }
  }
  vImplDrawableUtils::NeedDrawInformations(bodies);
}

// A frame would fill them one by one.
void SoftEngineRecorder::FillStreams() {
  static constexpr size_t Share = 32;
  // Rounds up, so that a last, smaller share isn't lost: 70 assemblies give 3 shares, the third
  // with 6. The call to FindLasting is made for its effect, and its result is dropped.
  QORParallelFor((_assemblies.size() + Share - 1) / Share, [this](size_t share) {
    const std::span rest = std::span(_assemblies).subspan(share * Share);
    for (const vIVertexAssembly* const assembly : rest.first(std::min(Share, rest.size())))
      SoftStreams::FindLasting(*assembly);
  });
  _assemblies.clear();
}

static VisSGOccurrenceNode& FindSon(const VisSGOccurrenceNode& node, VisSGOccurrenceNode& descendant) {
  // The descendant must lie strictly below the node, or the climb would run past the root.
  // DrawBelow ensures this by handling a unit that is the node itself first.
  VisSGOccurrenceNode* son = &descendant;
  while (son->GetFather() != &node) son = son->GetFather();
  return *son;
}

// Those of one bag come one after the other.
void SoftEngineRecorder::DrawBelow(VisSGOccurrenceNode& node, Nodes units) {
  auto& rep = static_cast<QOR3DRep&>(*node.GetSGNode());
  rep.ComputeIfInvalid();
  // The number of a unit is its distance from the start of _units. This holds only because each
  // span passed down is a part of _units and never a copy.
  if (units.front() == &node) return DrawUnit(node, static_cast<uint32_t>(units.data() - _units.data()));
  const auto drawSons = [&] {
    for (size_t first = 0, last; first < units.size(); first = last) {
      VisSGOccurrenceNode& son = FindSon(node, *units[first]);
      // Takes a run of units below the same son: for sons A, A, B the runs are [0, 2) and [2, 3).
      // Units of one bag that weren't adjacent would make it be entered again.
      for (last = first + 1; last < units.size() && &FindSon(node, *units[last]) == &son;) ++last;
      DrawBelow(son, units.subspan(first, last - first));
    }
  };
  DrawInside(node, std::ref(drawSons));
}

// Those in which the observer follows nothing, so that it tells nothing of them either. A filter of theirs,
// for one, may end while a block still refers to it.
bool SoftEngineRecorder::ListEmptyBags(const VisSGOccurrenceNode& node) {
  bool isEmpty = node.GetNodeIdSafe() == 0;
  // The recursive call stands to the right of &=, so it is made even when isEmpty is already
  // false. Otherwise empty bags beside a followed one would not be listed.
  node.ForEachAliveSon([&](const VisSGOccurrenceNode& son) { isEmpty &= ListEmptyBags(son); });
  if (isEmpty) _emptyBags.insert(node.GetSGNode());
  return isEmpty;
}

void SoftEngineRecorder::DrawUnit(VisSGOccurrenceNode& node, uint32_t number) {
  // To be drawn tells the host that it is in sight, which only the frame knows.
  if (node.IsCullable() && node.Has(VisSGOccurrenceNode::VisitedInFrames)) return;
  auto& rep = static_cast<QOR3DRep&>(*node.GetSGNode());
  if (node.HasSons()) ListEmptyBags(node);
  if (_identifiers) {
    const uint32_t id = node.GetNodeIdSafe() ? _identifiers->GetNodeId(_observer, &node) : 0;
    // Set before the draw, so that it applies to what the unit records. A node that the observer
    // doesn't follow gets 0.
    _displayList->SetSharedState(QORDisplayList::GeomIndex, QORDLValue::From(id));
  }
  // Zero stands for a draw that never asked for a sag, and then no levels are noted.
  _sag = 0;
  // Others may place what is in them in ways of their own, batched bags also later. Of what is cut away
  // nothing is recorded.
  _movesFreely = node.IsLeaf() && !rep.GetChildren() && !rep.GetPlacement() && _decalCount == 0 &&
                 FindCutSide(rep) != QORBallSide::Outside;
  if (!DrawBatches(node)) rep.Draw(*this, 0);
  if (!_emptyBags.empty()) _emptyBags = {};
  SoftEngineBlock::Unit& unit = _block->units[number];
  // Read only after the draw, since decals, uncut modes and cuts met on the way may have cleared
  // _movesFreely.
  unit.frame = _movesFreely ? GetFrame(node) : SoftEngineBlock::Unit::Fixed;
  unit.sphere = rep.GetBoundsFor(*this);
  if (const QOR4x4Matrix* const frame = GetTopMatrix()) unit.sphere *= *frame;
  // What has no bounds has another size in each view.
  if (unit.sphere.IsInfinite() || unit.sphere.IsContain())
    _block->levels.push_back({number, 1, {0, 0}});
  else if (_sag != 0)
    AddLevels(rep, number);
}

uint64_t SoftEngineRecorder::GetFrame(const VisSGOccurrenceNode& node) {
  // Starts apart from Nothing and Fixed, and is the name of a unit without matrices above it. The
  // addresses of the matrices go in, not their values, so a matrix that is changed in place keeps
  // the name.
  uint64_t name = 2;
  for (const VisSGOccurrenceNode* bag = node.GetFather(); bag; bag = bag->GetFather()) {
    const auto* const feature = bag->Own<VisSGMatrixFeature>();
    // An odd factor makes the multiplication reversible, so no step loses bits. As it follows each
    // xor, the order of the matrices counts, too.
    constexpr uint64_t Factor = 0x9E3779B97F4A7C15;
    if (feature && feature->LocalMat())
      name = (name ^ reinterpret_cast<uintptr_t>(feature->LocalMat())) * Factor;
  }
  return name;
}

void SoftEngineRecorder::SetBounds(SoftEngineBlock& block) {
  block.sphere = {};
  float low[3] = {HUGE_VALF, HUGE_VALF, HUGE_VALF}, high[3] = {-HUGE_VALF, -HUGE_VALF, -HUGE_VALF};
  for (const SoftEngineBlock::Unit& unit : block.units) {
    const QOR3DBoundingSphere& sphere = unit.sphere;
    if (sphere.IsEmpty()) continue;
    // The others are few.
    if (sphere.IsInfinite() || sphere.IsContain() || sphere.GetRadiusMM() != 0) {
      block.sphere += sphere;
      continue;
    }
    // Reads x, y and z as an array, which relies on their lying one after the other.
    const float* const center = &sphere.GetCenter().x;
    for (int axis = 0; axis < 3; ++axis) {
      low[axis] = std::min(low[axis], center[axis] - sphere.GetRadius());
      high[axis] = std::max(high[axis], center[axis] + sphere.GetRadius());
    }
  }
  // Without any sphere for the box, low is still infinite and high minus infinite.
  if (low[0] > high[0]) return;
  const QORMathPointf lowest(low[0], low[1], low[2]), highest(high[0], high[1], high[2]);
  const QORMathVectorf halfDiagonal = (highest - lowest) * 0.5f;
  // The sphere around the box doesn't depend on the order of the units. Two spheres of radius 1 at
  // x = 0 and x = 10 give a box from -1 to 11, its center at 5 and a radius of about 6.2.
  block.sphere += QOR3DBoundingSphere(lowest + halfDiagonal, halfDiagonal.Norm());
}

// While recording, the frame is on top of the matrix stack. Move makes no such descent and asks
// the observer for it.
static QOR4x4Matrix GetFrameAround(const VisSGOccurrenceNode& node, const VisSGOccurrenceObserver& observer) {
  const auto* const feature = VisSGOccurrenceNode::Nearest<VisSGMatrixFeature>(node.GetFather());
  // Below some reps the observer has only matrices in an inner frame.
  if (feature && !feature->IsScalable())
    return VisSGMatrixHandler::ComputeWorldMatrix(*node.GetSGNode(), node.GetFather());
  QOR4x4Matrix frame;
  static_cast<const VisSGMatrixHandler*>(observer.GetFeatureHandler(VisSGFeature_Matrix))
      ->GetMatrix(feature, frame);
  return frame;
}

// The units must come in the order in which they were recorded, as the index links them to
// block.units and block.levels.
void SoftEngineRecorder::Move(SoftEngineBlock& block, const VisSGOccurrenceObserver& observer, Nodes units) {
  for (size_t i = 0; i < units.size(); ++i) {
    SoftEngineBlock::Unit& unit = block.units[i];
    if (!std::exchange(unit.hasMoved, false)) continue;
    auto& rep = static_cast<QOR3DRep&>(*units[i]->GetSGNode());
    const QOR4x4Matrix frame = GetFrameAround(*units[i], observer);
    unit.sphere = rep.GetBoundsFor(*this);
    unit.sphere *= frame;
    const auto levels = std::ranges::find(block.levels, i, &SoftEngineBlock::Levels::unit);
    // The range stays, since the display list still shows the same level. Only the scale by which
    // the sag is divided follows the matrix.
    if (levels != block.levels.end()) levels->scale = static_cast<float>(frame.GetScaling());
  }
  SetBounds(block);
  for (auto& [type, parts] : block.parts) parts.Move();
  block.hasMoved = false;
}

bool SoftEngineRecorder::DrawBatches(VisSGOccurrenceNode& node) {
  auto& rep = static_cast<QOR3DRep&>(*node.GetSGNode());
  if (!node.IsCullable() || !rep.GetChildren() || TellsPartsApart(rep)) return false;
  std::shared_ptr<vIDrawable> drawable;
  RetrievevIDrawable(drawable, static_cast<QORRep*>(&rep));
  unsigned count = 0;
  const QOR4x4Matrix* matrices = nullptr;
  const QOR3DBoundingSphere* spheres = nullptr;
  vDrawableData* data = nullptr;
  if (!drawable ||
      FAILED(drawable->GetNumberOfGeometries(rep, vIDrawable::KeptByRep, count, matrices, spheres, data)) ||
      count == 0)
    return false;
  std::vector<vDrawInformation*> infos(count);
  // All draw information is obtained before anything is drawn. A failure thus leaves nothing half
  // recorded, and DrawUnit draws the rep in the ordinary way.
  for (unsigned i = 0; i < count; ++i) {
    if (FAILED(drawable->ComputeDrawInfo(rep, i, infos[i]))) return false;
  }
  _drawsBatches = true;
  DrawInside(node, [&] {
    for (unsigned i = 0; i < count; ++i) {
      QORRender* const moved = PushMatrix(const_cast<QOR4x4Matrix&>(matrices[i]));
      // A matrix that isn't pushed must not be popped either, so its batch is passed over.
      if (!moved) continue;
      QORBodyReplay(*this, rep, *infos[i]).Draw();
      PopMatrix(moved);
    }
  });
  _drawsBatches = false;
  return true;
}

// Batches also hold the hidden parts of their bag, whose draws tell.
int SoftEngineRecorder::IsDrawable(const QORGraphicAttributeSet& attributes) {
  return (!_drawsBatches || QORIsInDrawnSpace(attributes, *this)) &&
         VisSGOccurrenceRender::IsDrawable(attributes);
}

void SoftEngineRecorder::AddLevels(const QORRep& rep, uint32_t unit) {
  const vDrawInformation* const info = vImplDrawableUtils::GetRepDrawInformation(rep, 0);
  // Without draw information the range is empty, and the block counts as outdated at the next
  // check. An unbounded range needs no watching and is not listed.
  const auto range = info ? info->GetLevelRange(_sag) : std::pair(0.0f, 0.0f);
  if (range == std::pair(-HUGE_VALF, HUGE_VALF)) return;
  const QOR4x4Matrix* const frame = GetTopMatrix();
  _block->levels.push_back({unit, frame ? static_cast<float>(frame->GetScaling()) : 1, range});
}

float SoftEngineRecorder::Get3DModelSag(const QOR3DBoundingSphere& sphere) const {
  // Noted for DrawUnit and AddLevels. If a unit asks more than once, the last answer counts.
  return _sag = VisSGOccurrenceRender::Get3DModelSag(sphere);
}

int SoftEngineRecorder::DrawCompiledRep(QORRep& rep) {
  const vDrawableData* const data = rep.GetChildren() ? vImplDrawableUtils::GetRepDrawableData(rep) : nullptr;
  if (_batchedDepth == 0 && !(data && data->IsCompilable()))
    return rep.IsObservable(*_observer) && !_emptyBags.contains(&rep);
  // From the first compilable bag on, all that is nested in it is drawn without asking the
  // observer. The depth rises with each level, so the answer is never 0 there.
  return ++_batchedDepth;
}

void SoftEngineRecorder::EndDrawCompiledRep(QORRep&) {
  // Reps that were let through outside such a bag have not raised the depth.
  if (_batchedDepth != 0) --_batchedDepth;
}

void SoftEngineRecorder::PushDecal(const QORDecalProjector* projector, QORGraphicMaterial* material,
                                   const QOR4x4Matrix& matrix, const float* placement) {
  _movesFreely = false;
  // The flag covers decals pushed within the unit itself. The count covers those that a bag above
  // has pushed, which DrawUnit sees before it draws.
  ++_decalCount;
  VisSGOccurrenceRender::PushDecal(projector, material, matrix, placement);
}

void SoftEngineRecorder::PopDecal(const QORDecalProjector* projector) {
  --_decalCount;
  VisSGOccurrenceRender::PopDecal(projector);
}

void SoftEngineRecorder::SetUncutMode(int on) {
  _movesFreely = false;
  VisSGOccurrenceRender::SetUncutMode(on);
}

// Nothing is recorded of what lies beside all that the cuts leave.
int SoftEngineRecorder::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  const int isDrawn = VisSGOccurrenceRender::DrawRepresentation(rep, mode, data);
  // Were it free to move, it could come into sight with nothing recorded of it.
  if (_cutSide == QORBallSide::Outside) _movesFreely = false;
  return isDrawn;
}

void SoftEngineRecorder::SetVertexAssembly(const vIVertexAssembly* assembly) {
  if (assembly) {
    // The flag is shared, so an assembly that ends later can still set it after the block is gone.
    SoftStreams::MarkAtEnd(*assembly, _block->isStale);
    // Only immediate repeats are left out. Reps that don't serve any thread are kept from
    // FillStreams, which works in parallel.
    if ((_assemblies.empty() || _assemblies.back() != assembly) && _currentRep &&
        ServesAnyThread(*_currentRep))
      _assemblies.push_back(assembly);
  }
  VisSGOccurrenceRender::SetVertexAssembly(assembly);
}
