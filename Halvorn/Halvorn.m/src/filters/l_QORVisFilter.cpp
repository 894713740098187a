/*
 * Supplies the defaults that a letter falls back on where it overrides nothing, and counts its
 * references. Whole reps, nodes and the elements of visitors are left out, while the point test
 * for a render keeps. The line, triangle and polygon tests for a render are built on that point
 * test, so overriding it alone changes them too. The last Release leads to Destroy, which offers
 * the letter to the scheduler before deleting it.
 */
#include "filters/l_QORVisFilter.h"

#include <algorithm>

#include "System/QORFatalError.h"
#include "System/QORReferenceCount.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVisualizationScheduler.h"
#include "filters/QORVisFiltersStack.h"
#include "geometry/Vis3DOptimizedPolygon.h"

namespace {

HRESULT LeaveOut(int& filtered) {
  filtered = 1;
  return S_OK;
}

}  // namespace

l_QORVisFilter::~l_QORVisFilter() {
  // The count starts at 1 and must be 1 here too: the last reference is not counted down before
  // the letter dies.
  if (QORVisBaseEnv::GetCheckLifecycle() == 1) QORAssertFatal(_nRef == 1);
}

enumFilterType l_QORVisFilter::getType() {
  return VisFilterType_Other;
}

void l_QORVisFilter::AddRef() {
  ++_nRef;
}

void l_QORVisFilter::Release() {
  if (QORReleaseUnlessLast(_nRef) == 0) Destroy();
}

void l_QORVisFilter::Destroy() {
  // The scheduler is asked first, since a frame may still use the letter; delete is for when it
  // declines.
  if (!QORVisualizationScheduler::DestroyFilter(this)) delete this;
}

void l_QORVisFilter::Push(QORRepRender&, QORVisFiltersStack& stack) {
  stack.PushFilter(this);
}

void l_QORVisFilter::Pop(QORRepRender&, QORVisFiltersStack& stack) {
  // Takes whatever is on top, so the pushes and pops of several filters must nest.
  stack.PopFilter();
}

HRESULT l_QORVisFilter::Push(VisSGVisitor&, QORVisFiltersStack& stack) {
  stack.PushFilter(this);
  return S_OK;
}

HRESULT l_QORVisFilter::Pop(VisSGVisitor&, QORVisFiltersStack& stack) {
  stack.PopFilter();
  return S_OK;
}

int l_QORVisFilter::IsFiltered(QORRep& rep, QORRender& render, VisFilteringEnums& reason) {
  // Clears the reason, then asks the shorter overload, so a letter that gives no reasons needs to
  // override only that one.
  reason = VisFiltering_None;
  return IsFiltered(rep, render);
}

int l_QORVisFilter::IsFiltered(QORRep&, QORRender&) {
  return 1;
}

void l_QORVisFilter::FilterRepresentation(QORRep&, QORRender&) {}
void l_QORVisFilter::EndFilterRepresentation(QORRep&, QORRender&) {}

HRESULT l_QORVisFilter::IsFiltered(IVisSGNode&, VisSGVisitor&, int& filtered) {
  return LeaveOut(filtered);
}
HRESULT l_QORVisFilter::FilterSGNode(IVisSGNode&, VisSGVisitor&) {
  return S_OK;
}
HRESULT l_QORVisFilter::EndFilterSGNode(IVisSGNode&, VisSGVisitor&) {
  return S_OK;
}
HRESULT l_QORVisFilter::IsSGPointFiltered(_VisDataType, const void*, VisSGVisitor&, int& filtered) {
  return LeaveOut(filtered);
}
HRESULT l_QORVisFilter::IsSGLineFiltered(_VisDataType, const void*, const void*, VisSGVisitor&,
                                         int& filtered) {
  return LeaveOut(filtered);
}
HRESULT l_QORVisFilter::IsSGTriangleFiltered(_VisDataType, const void*, const void*, const void*,
                                             VisSGVisitor&, int& filtered) {
  return LeaveOut(filtered);
}

int l_QORVisFilter::IsPointFiltered(const QORMathPointf&, QORRender&) {
  return VisFilterResult_Kept;
}

int l_QORVisFilter::IsLineFiltered(const QORMathPointf& p1, const QORMathPointf& p2, QORRender& render,
                                   QORMathPointf*& cutPoints, int& cutCount) {
  // Cleared before the test, because nothing is cut here and the caller must not find old values.
  cutPoints = nullptr;
  cutCount = 0;
  // Compared with 1, not read as a truth value: Undecided is -1 and Cut is 2, and neither means
  // that the point is gone.
  return IsPointFiltered(p1, render) == 1 && IsPointFiltered(p2, render) == 1;
}

int l_QORVisFilter::IsTriangleFiltered(const QORMathPointf& p1, const QORMathPointf& p2,
                                       const QORMathPointf& p3, QORRender& render, QORMathPointf*& cutPoints,
                                       int& cutCount) {
  // Names the base version, because an override could answer Cut, which is 2 and would count as
  // true here, and leave a block of segments where triangles are expected.
  return l_QORVisFilter::IsLineFiltered(p1, p2, render, cutPoints, cutCount) &&
         IsPointFiltered(p3, render) == 1;
}

int l_QORVisFilter::IsPolygonFiltered(const Vis3DOptimizedPolygon& in, Vis3DOptimizedPolygon&,
                                      QORRender& render) {
  // Also true for a polygon without vertices. The output polygon is not written, since nothing is
  // cut.
  return std::ranges::all_of(in.GetVertices(),
                             [&](const QORMathPointf& point) { return IsPointFiltered(point, render); });
}

VisFilterResult l_QORVisFilter::IsPointFiltered(const Point4&, VisFilterContext&) {
  return VisFilterResult_Undecided;
}
VisFilterResult l_QORVisFilter::IsLineFiltered(const Point4&, const Point4&, VisFilterContext&) {
  return VisFilterResult_Undecided;
}
VisFilterResult l_QORVisFilter::IsPolygonFiltered(const VisPrimitiveContainer&, VisPrimitiveContainer&,
                                                  VisFilterContext&) {
  return VisFilterResult_Undecided;
}
VisFilterResult l_QORVisFilter::IsBoxFiltered(const QORMathPointf*) {
  return VisFilterResult_Undecided;
}
VisFilterResult l_QORVisFilter::IsCoarseBoxFiltered(QORMathPointf*) {
  return VisFilterResult_Undecided;
}

void l_QORVisFilter::Update() {}
HRESULT l_QORVisFilter::Publish(QORVisPublisher&) {
  return E_FAIL;
}
void l_QORVisFilter::Visit(VisSGFilterVisitor&) const {}

HRESULT l_QORVisFilter::InternalStream(QORStreamer&, int) {
  return E_FAIL;
}
void l_QORVisFilter::InternalUnStream(QORStreamer&) {}
