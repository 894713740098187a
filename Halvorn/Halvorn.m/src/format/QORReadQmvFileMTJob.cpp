/*
 * Reads a file from memory as a job and passes the outcome on. _Execute hands the bytes to
 * QmvReadMain, and Finish stores the result and tells the others.
 */
#include "format/QORReadQmvFileMTJob.h"

QORReadQmvFileMTJob::QORReadQmvFileMTJob(QORIOBuffer* input, QORCompModelIdentification* identification,
                                         QORIOJob* callback)
    : _input(input), _identification(identification), _callback(callback) {
  // A plain pointer, so the reference is counted by hand until the destructor.
  if (callback) callback->AddRef();
}

QORReadQmvFileMTJob::~QORReadQmvFileMTJob() {
  if (_callback) _callback->Release();
}

void* QORReadQmvFileMTJob::GetResult(int& size) {
  size = sizeof _result;
  return &_result;
}

void QORReadQmvFileMTJob::_Execute(QORIOJob*) {
  constexpr int FullLevel = static_cast<int>(QORVizSemanticLevel::High), OneThread = 1;
  // The callback runs without input, too, with an empty result.
  if (!_input) return Finish({});
  Finish(QmvReadMain(QORQMVCompoundStorage, FullLevel, nullptr,
                     reinterpret_cast<const char*>(_input->GetData()), _input->GetLength(), nullptr, nullptr,
                     OneThread, nullptr));
}

void QORReadQmvFileMTJob::Finish(const qmvFileStatus& result) {
  _result = result;
  // Set before the callback runs, which may look for the root there.
  if (_identification) _identification->SetUserData(_result.root);
  if (_callback) _callback->Execute(nullptr);
}
