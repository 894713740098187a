#include "filters/l_QORVisClippingSectionsFilter.h"

#include "render/QORRepRender.h"

l_QORVisClippingSectionsFilter::~l_QORVisClippingSectionsFilter() = default;

void l_QORVisClippingSectionsFilter::Push(QORRepRender& render, QORVisFiltersStack&) {
  render.AddClippingSections(this);
}

void l_QORVisClippingSectionsFilter::Pop(QORRepRender& render, QORVisFiltersStack&) {
  render.RemoveClippingSections(this);
}
