/*
 * Looks up an entry of a named library through QORThrLibraryManager; when that yields no address,
 * a trace error names the packages it needs, and the caller still gets null.
 */
#include "System/QORFormatLibrary.h"

#include <string>

#include "System/QORReportSink.h"
#include "System/QORThrLibraryManager.h"

void* QORFormatLibrary::FindAddress(const char* entry) const {
  void* const address = QORThrLibraryManager::GetFunctionAddress(name, entry, true);
  if (!address) {
    const std::string text = std::string("lib") + name +
                             ".so can't be loaded: it must lie beside libQORSystem.so, " +
                             "and needs the packages " + packages;
    QORSendReport({QORReportKind::TraceError, text.c_str(), nullptr, 0, "QORFormatLibrary"});
  }
  return address;
}
