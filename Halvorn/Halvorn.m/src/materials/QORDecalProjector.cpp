/*
 * Ends the shared object with its last reference and announces a matrix only when it differs from
 * the present one, after storing it, so that a listener already reads the new one.
 */
#include "materials/QORDecalProjector.h"

#include "System/QORCallbackManager.h"

QORImplementEvent(QORDecalProjector, DecalMaterialChanged);
QORImplementEvent(QORDecalProjector, DecalMatrixChanged);

QORDecalProjector::QORDecalProjector() : _callbacks(new QORCallbackManager) {}

QORDecalProjector::~QORDecalProjector() {
  _callbacks->Release();
}

void QORDecalProjector::Release() const {
  // fetch_sub answers the count before the subtraction, so 1 means that this was the last
  // reference.
  if (_references.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
}

void QORDecalProjector::SetMatrix(const QOR4x4Matrix& matrix) {
  if (_matrix.IsEqualTo(matrix)) return;
  _matrix = matrix;
  Dispatch(DecalMatrixChanged());
}

void QORDecalProjector::Dispatch(const char* event) {
  _callbacks->DispatchCallbacks(event, nullptr, this);
}
