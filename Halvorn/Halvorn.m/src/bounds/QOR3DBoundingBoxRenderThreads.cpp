// Large primitives are measured by workers while the traversal goes on.

#include "bounds/QOR3DBoundingBoxRender.h"
#include "bounds/vBoundingBoxCmdPool.h"

// The pool is collected before it is dropped, as bounds its workers have found would go with it.
// The next large primitive makes a new one.
void QOR3DBoundingBoxRender::EnableMultithreading(int threadCount) {
  CollectCommands();
  _commands.reset();
  _options.threadCount = threadCount;
}

// False when the primitive is to be measured at once. Workers know only planes and scissors.
template <class Command, class... Arguments>
bool QOR3DBoundingBoxRender::Submit(size_t size, bool isCut, Arguments&... arguments) {
  if (_options.threadCount < 2 || size <= QORGetLargestInlinePrimitive()) return false;
  // The traversing thread counts as one of the threads, so a count of 4 asks the pool for 3.
  if (!_commands) _commands = std::make_unique<vBoundingBoxCmdPool>(_options.threadCount - 1);
  if (_commands->IsFull()) CollectCommands();
  if (isCut && !_workerFilters) {
    auto filters = std::make_unique<vBoundingBoxFilterStack>();
    // Copied once and then shared by each cut command that follows, until CollectCommands forgets
    // the pointer. The pool owns the copy.
    for (size_t i = 0; i < _letters.size(); ++i) filters->Push(_letters[i].get(), _letterMatrices[i]);
    _workerFilters = _commands->Keep(std::move(filters));
  }
  // The incomplete stack stays, so the next cut primitive is turned down without another copy.
  if (isCut && !_workerFilters->IsComplete()) return false;
  _commands->GetResults().Exchange(_box, _box3D);
  const vBoundingBoxDrawBase::Setting setting{Here().matrix, isCut ? _workerFilters : nullptr,
                                              _options.constraint == BoxAndBox3D};
  _commands->Submit(std::make_unique<Command>(setting, arguments...), size);
  return true;
}

bool QOR3DBoundingBoxRender::Draw3DFace_MT(QOR3DFaceGP& face, size_t size, const QORExtent& bounds,
                                           bool isCut) {
  return Submit<vBoundingBoxCmd_Draw3DFace>(size, isCut, face, bounds);
}

bool QOR3DBoundingBoxRender::DrawQORViz3DFace_MT(QORViz3DFace* face, size_t size) {
  QORVizVertexBuffer* const buffer = GetCurrentVertexBuffer();
  return face && buffer && Submit<vBoundingBoxCmd_QORViz3DFace>(size, GetfiltersComputing(), *face, *buffer);
}

bool QOR3DBoundingBoxRender::Draw3DMarker_MT(QOR3DMarkerGP& marker, size_t size) {
  return Submit<vBoundingBoxCmd_Draw3DMarker>(size, GetfiltersComputing(), marker);
}

// Flush has to come before the results are read and the filters forgotten. The exchange leaves
// empty boxes in the pool, so a second call adds nothing twice.
void QOR3DBoundingBoxRender::CollectCommands() const {
  if (!_commands) return;
  _commands->Flush();
  _workerFilters = nullptr;
  vBoundingBoxResults& results = _commands->GetResults();
  _box.Add(std::exchange(results.box, {}));
  _box3D.Add(std::exchange(results.box3D, {}));
}
