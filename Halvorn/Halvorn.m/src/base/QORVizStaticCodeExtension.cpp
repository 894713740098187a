/*
 * Maps pairs of class and extension to shared records and, for a record, finds the function that
 * makes its extension. A lookup climbs from the class asked for to its bases, so a record also
 * serves derived classes that have none nearer. The table takes no lock, so registering and
 * unregistering must not run beside lookups.
 */
#include "base/QORVizStaticCodeExtension.h"

#include <map>
#include <utility>

namespace {

using Key = std::pair<const QORMetaClass*, const QORMetaClass*>;
using Table = std::map<Key, QORVizStaticCodeExtensionDictionary::Record>;

// Never destroyed: libraries that unload later still look into it.
Table& Records() {
  static Table& records = *new Table;
  return records;
}

// From the class upwards, but not up to the root of all objects.
Table::iterator Find(const QORMetaClass* meta, const QORMetaClass* extension) {
  Table& records = Records();
  for (; meta && meta != QORBaseUnknown::MetaObject(); meta = meta->GetMetaObjectOfBaseClass()) {
    const auto found = records.find({meta, extension});
    if (found != records.end()) return found;
  }
  return records.end();
}

}  // namespace

void* QORVizStaticCodeExtensionBase::FindFactory() const {
  const char* library = nullptr;
  if (FAILED(QORSysGetLibNameFromCtlg(_className, _extensionName, library))) {
    QORFatalError("AssertionFailed:false", _className, __FILE__, __LINE__);
  }
  // Without a graphical API, libraries with this prefix are not loaded, and the extension counts
  // as missing.
  if (QORVisBaseEnv::IsQORVisNoGraphicalAPI() && std::string_view(library).starts_with("libVisRE"))
    return nullptr;
  // The library must export this exact name: vIDrawable for the class QORRep gives
  // RetrievevIDrawableForQORRep.
  const std::string symbol = std::string("Retrieve") + _extensionName + "For" + _className;
  const QORLibraryHandler* const handler = QORGetEntryPoint(library, symbol.c_str(), nullptr, 1, 1, 0);
  return handler ? handler->EntryPoint : nullptr;
}

void QORVizStaticCodeExtensionDictionary::RegisterStaticCodeExtension(const Record& record,
                                                                      const QORMetaClass* meta,
                                                                      const QORMetaClass* extension) {
  Records().try_emplace({meta, extension}, record);
}

auto QORVizStaticCodeExtensionDictionary::GetStaticCodeExtension(const QORMetaClass* meta,
                                                                 const QORMetaClass* extension) -> Record {
  const auto found = Find(meta, extension);
  return found == Records().end() ? nullptr : found->second;
}

auto QORVizStaticCodeExtensionDictionary::UnregisterStaticCodeExtension(const QORMetaClass* meta,
                                                                        const QORMetaClass* extension)
    -> Record {
  const auto found = Find(meta, extension);
  if (found == Records().end()) return nullptr;
  // Taken out before the erase destroys the entry, so the caller's pointer keeps the record alive.
  const Record record = std::move(found->second);
  Records().erase(found);
  return record;
}
