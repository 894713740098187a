/*
 * Resolves library entries to handlers and keeps a catalogue of library names by class and
 * protocol, both in process-wide tables under one mutex. Callers receive pointers into map nodes,
 * which stay put while others are added; nothing here erases a node.
 */
#include "System/QORGetEntryPoint.h"

#include <map>
#include <mutex>
#include <string>
#include <utility>

#include "System/QORThrLibraryManager.h"

namespace {

struct Tables {
  std::mutex mutex;
  std::map<void*, QORLibraryHandler> handlers;
  std::map<std::pair<std::string, std::string>, std::string> catalogue;
};
Tables& TheTables() {
  static auto& tables = *new Tables;
  return tables;
}

}  // namespace

const QORLibraryHandler* QORGetEntryPoint(const char* library, const char* entry, void*, int, int, int) {
  void* const address = entry ? QORThrLibraryManager::GetFunctionAddress(library, entry) : nullptr;
  // Without an entry name the address stays null and only a failed load counts as failure; all
  // such calls then share the one handler under the null key.
  if (!address && (entry || !QORThrLibraryManager::Load(library))) return nullptr;
  Tables& tables = TheTables();
  const std::lock_guard lock(tables.mutex);
  return &tables.handlers.try_emplace(address, address).first->second;
}

HRESULT QORSysGetLibNameFromCtlg(const char* className, const char* protocol, const char*& library) {
  library = nullptr;
  if (!className || !protocol) return E_INVALIDARG;
  Tables& tables = TheTables();
  const std::lock_guard lock(tables.mutex);
  const auto it = tables.catalogue.find({className, protocol});
  if (it == tables.catalogue.end()) return E_FAIL;
  library = it->second.c_str();
  return S_OK;
}

void QORRegisterCatalogEntry(const char* className, const char* protocol, const char* library) {
  Tables& tables = TheTables();
  const std::lock_guard lock(tables.mutex);
  // The first entry holds: names that were handed out stay valid.
  tables.catalogue.try_emplace({className, protocol}, library);
}
