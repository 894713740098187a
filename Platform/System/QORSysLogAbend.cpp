#include "System/QORSysLogAbend.h"

#include "System/QORReportSink.h"

void QORSysLogAbend(const char* text) {
  QORSendReport({QORReportKind::Abend, text ? text : "", nullptr, 0, nullptr});
}
