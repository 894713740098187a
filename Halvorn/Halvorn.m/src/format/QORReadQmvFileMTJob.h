#pragma once

#include "composites/QORCompModelIdentification.h"
#include "format/QORReadWriteQmv.h"
#include "io/QORIOBuffer.h"
#include "io/QORIOJob.h"

// Reads a tessellated-geometry file that lies in memory. The identification gets the root as its user data,
// and then the callback job runs.
class QOR_EXPORT QORReadQmvFileMTJob : public QORIOJob {
 public:
  QORReadQmvFileMTJob(QORIOBuffer* input, QORCompModelIdentification* identification, QORIOJob* callback);

  // A qmvFileStatus. The root belongs to whoever takes it.
  void* GetResult(int& size) override;
  void GetInputBuffer(QORCompositeTPtr<QORIOBuffer>& buffer) const { buffer = _input; }
  void GetCallbackObject(QORCompositeTPtr<QORCompModelIdentification>& identification) const {
    identification = _identification;
  }
  // Without a reference.
  void GetCallbackJob(QORIOJob*& job) const { job = _callback; }

  // Takes what was read and hands it on, also for those who read the files of several jobs at once.
  void Finish(const qmvFileStatus& result);

 protected:
  ~QORReadQmvFileMTJob() override;
  void _Execute(QORIOJob* parent) override;

 private:
  QORCompositeTPtr<QORIOBuffer> _input;
  QORCompositeTPtr<QORCompModelIdentification> _identification;
  QORIOJob* const _callback;
  qmvFileStatus _result{};
};
