#include "filters/l_QORVisFilter.h"

#include "base/QORVisualizationScheduler.h"
#include "filters/QORVisFiltersStack.h"

l_QORVisFilter::~l_QORVisFilter() = default;

void l_QORVisFilter::AddRef() {
  ++_nRef;
}

void l_QORVisFilter::Release() {
  if (_nRef != 1)
    --_nRef;
  else if (!QORVisualizationScheduler::DestroyFilter(this))
    delete this;
}

void l_QORVisFilter::Push(QORRepRender&, QORVisFiltersStack& stack) {
  stack.PushFilter(this);
}

void l_QORVisFilter::Pop(QORRepRender&, QORVisFiltersStack& stack) {
  stack.PopFilter();
}

int l_QORVisFilter::IsFiltered(QORRep& rep, QORRender& render, VisFilteringEnums& reason) {
  reason = VisFilteringEnums(0);
  return IsFiltered(rep, render);
}

int l_QORVisFilter::IsFiltered(QORRep&, QORRender&) {
  return 1;
}

void l_QORVisFilter::FilterRepresentation(QORRep&, QORRender&) {}
void l_QORVisFilter::EndFilterRepresentation(QORRep&, QORRender&) {}

HRESULT l_QORVisFilter::InternalStream(QORStreamer&, int) {
  return E_FAIL;
}
void l_QORVisFilter::InternalUnStream(QORStreamer&) {}
