/*
 * Finds the extension that implements a protocol for an object, by walking from its class up
 * through the bases and matching names in a linked list of registrations. A
 * QORVizBaseCodeExtensionID with both names links itself in when constructed and leaves when
 * destroyed; searches walk the list without the mutex that guards changes. Where a class yields
 * nothing, the library named by the catalogue may be loaded and the list searched again.
 * GetExtOften remembers registrations per thread, and a change counter outdates its answers.
 */
#include "base/QORVizBaseCodeExtension.h"

#include <algorithm>
#include <mutex>
#include <string_view>
#include <utility>

#include "System/QORGetEntryPoint.h"
#include "System/QORMutex.h"
#include "base/QORVizBaseCodeExtensionID.h"

QORImplementClass(QORVizBaseCodeExtension, QORVizBaseIUnknown);
QORImplementClass(QORVizBaseCodeExtensionID, QORVizBaseIUnknown);

// Registrations come from the initialisers of many libraries.
constinit std::atomic<unsigned char> QORVizBaseCodeExtension::_UseDictionnary{1};
constinit std::atomic<int> QORVizBaseCodeExtension::_CodeExtensionUseMultiPro{1};
constinit std::atomic<QORVizBaseCodeExtensionID*> QORVizBaseCodeExtensionID::_first{nullptr};
static constinit QORMutex registrationMutex;
static constinit std::atomic<uint32_t> registrationChanges{0};

uint32_t QORVizBaseCodeExtension::Release() {
  // At a count of 1 this call gives up the last reference. The record has to go first, or the
  // registration's destructor would release the instance again.
  if (m_cRef == 1 && !GetCodeExtensionUseMultiPro()) {
    if (QORVizBaseCodeExtensionID* const id = GetID()) id->ResetInstance(this);
  }
  return QORVizBaseIUnknown::Release();
}

QORVizBaseCodeExtension* QORVizBaseCodeExtension::GetExt(QORVizBaseCodeExtensionID* protocol,
                                                         QORBaseUnknown* object) {
  return object ? Find(protocol, object->GetMetaObject(), object) : nullptr;
}

QORVizBaseCodeExtension* QORVizBaseCodeExtension::GetExt(QORVizBaseCodeExtensionID* protocol,
                                                         QORVizBaseIUnknown* object) {
  return object ? Find(protocol, object->GetMetaObject(), object) : nullptr;
}

QORVizBaseCodeExtension* QORVizBaseCodeExtension::GetExtOften(QORVizBaseCodeExtensionID* protocol,
                                                              QORBaseUnknown& object) {
  struct Question {
    bool operator==(const Question&) const = default;
    const QORVizBaseCodeExtensionID* protocol;
    const QORMetaClass* meta;
    uint32_t changes;
    unsigned char mayLoad;
  };
  constexpr size_t Remembered = 61;
  static constinit thread_local std::pair<Question, QORVizBaseCodeExtensionID*> answers[Remembered] = {};

  const Question question{protocol, object.GetMetaObject(), registrationChanges, _UseDictionnary};
  // Classes whose addresses agree modulo 61 share a slot, as do different protocols of one class:
  // addresses 4096 and 4584 both give slot 9. They displace each other, which costs a new search
  // but no wrong answer, since the whole question is compared.
  auto& [known, id] = answers[reinterpret_cast<uintptr_t>(question.meta) % Remembered];
  if (known != question) {
    // That loads the libraries which the catalogue names.
    if (QORVizBaseCodeExtension* const first = GetExt(protocol, &object)) first->Release();
    // The counter in the question was read before the search. If loading raised it from 4 to 6,
    // the answer is kept under 4, and the next call searches once more. A null id is remembered
    // too.
    known = question;
    id = nullptr;
    for (const QORMetaClass* meta = question.meta; meta && !id; meta = meta->GetMetaObjectOfBaseClass()) {
      id = QORVizBaseCodeExtensionID::RetrieveID(meta->GetMetaName(), protocol->GetProtocolId());
    }
  }
  QORVizBaseCodeExtension* const extension = id ? id->GetInstance() : nullptr;
  if (extension) extension->SetImpl(&object);
  return extension;
}

QORVizBaseCodeExtension* QORVizBaseCodeExtension::Find(QORVizBaseCodeExtensionID* protocol,
                                                       const QORMetaClass* meta, void* object) {
  // The most derived class wins, and its catalogue entry, if loading is allowed, comes before any
  // base.
  for (; meta; meta = meta->GetMetaObjectOfBaseClass()) {
    if (QORVizBaseCodeExtension* const extension = GetExt(protocol, meta->GetMetaName())) {
      extension->SetImpl(object);
      return extension;
    }
  }
  return nullptr;
}

QORVizBaseCodeExtension* QORVizBaseCodeExtension::GetExt(QORVizBaseCodeExtensionID* protocol,
                                                         const char* className) {
  if (!protocol || !className) return nullptr;
  const char* const protocolId = protocol->GetProtocolId();
  QORVizBaseCodeExtensionID* id = QORVizBaseCodeExtensionID::RetrieveID(className, protocolId);
  QORVizBaseCodeExtension* const extension = id ? id->GetInstance() : nullptr;
  if (extension || !_UseDictionnary) return extension;

  // The initialisers of the library register what it implements.
  const char* library = nullptr;
  if (FAILED(QORSysGetLibNameFromCtlg(className, protocolId, library)) || !library) return nullptr;
  QORGetEntryPoint(library, nullptr, nullptr, 1, 1, 0);
  id = QORVizBaseCodeExtensionID::RetrieveID(className, protocolId);
  return id ? id->GetInstance() : nullptr;
}

QORVizBaseCodeExtensionID::QORVizBaseCodeExtensionID(const char* classId, const char* implId,
                                                     const char* protocolId, Creation creation)
    : _classId(classId), _implId(implId), _protocolId(protocolId), _creation(creation) {
  if (!implId || !protocolId) return;
  // Others may be looking through the registrations.
  const std::lock_guard lock(registrationMutex);
  // The link is set before the entry becomes visible, since RetrieveID takes no lock. Of two
  // entries with equal names, the later one is found first.
  _next = _first.load();
  _first = this;
  ++registrationChanges;
}

QORVizBaseCodeExtensionID::~QORVizBaseCodeExtensionID() {
  {
    const std::lock_guard lock(registrationMutex);
    // This points at the link leading to the entry, so the head needs no special case. An entry
    // that was never linked ends at null.
    std::atomic<QORVizBaseCodeExtensionID*>* link = &_first;
    while (*link && *link != this) link = &link->load()->_next;
    if (*link) *link = _next.load();
    // Otherwise GetExtOften could go on using a remembered pointer to this registration.
    ++registrationChanges;
  }
  // Releasing an instance comes back to ResetInstance.
  for (QORVizBaseCodeExtension* instance : std::exchange(_instances, {})) instance->Release();
}

QORVizBaseCodeExtensionID* QORVizBaseCodeExtensionID::RetrieveID(const char* implId, const char* protocolId) {
  if (!implId || !protocolId) return nullptr;
  const std::string_view wantedImpl = implId, wantedProtocol = protocolId;
  QORVizBaseCodeExtensionID* id = _first;
  while (id && !(wantedImpl == id->_implId && wantedProtocol == id->_protocolId)) id = id->_next;
  return id;
}

QORVizBaseCodeExtension* QORVizBaseCodeExtensionID::GetInstance() {
  QORVizBaseCodeExtension* const instance = _creation ? _creation() : nullptr;
  // The record takes no reference of its own. With the flag at its initial 1, nothing is recorded.
  if (instance && !QORVizBaseCodeExtension::GetCodeExtensionUseMultiPro()) _instances.push_back(instance);
  return instance;
}

void QORVizBaseCodeExtensionID::ResetInstance(QORVizBaseCodeExtension* instance) {
  const auto found = std::find(_instances.begin(), _instances.end(), instance);
  if (found != _instances.end()) _instances.erase(found);
}
