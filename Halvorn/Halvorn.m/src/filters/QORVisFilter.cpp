#include "filters/QORVisFilter.h"

#include "filters/l_QORVisFilter.h"

QORVisFilter::~QORVisFilter() {
  if (_letter) _letter->Release();
}

void QORVisFilter::Release() {
  if (--_references == 0) delete this;
}

int QORVisFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType();
}

void QORVisFilter::Push(QORRepRender& render, QORVisFiltersStack& stack) {
  if (_letter) _letter->Push(render, stack);
}

void QORVisFilter::Pop(QORRepRender& render, QORVisFiltersStack& stack) {
  if (_letter) _letter->Pop(render, stack);
}

void QORVisFilter::SetLetter(l_QORVisFilter* letter) {
  if (letter == _letter) return;
  if (letter) letter->AddRef();
  if (_letter) _letter->Release();
  _letter = letter;
}
