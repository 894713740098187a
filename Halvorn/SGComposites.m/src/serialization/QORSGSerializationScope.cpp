/*
 * Swaps the serialization context that the resources manager keeps for the current thread, and
 * puts the former one back at the end. The thread id is the key and is asked for anew each time,
 * so a scope must end on the thread where it began. Original and NewBounds only set marks local to
 * the thread, which their static getters read; their ends clear the mark rather than bring back an
 * earlier one.
 */
#include "serialization/QORSGSerializationScope.h"

#include "System/QORThreads.h"
#include "composites/QORSGContext.h"

namespace {

int GetKey() {
  return static_cast<int>(QORThreads::GetCurrentThreadId());
}

const QORCompositeTPtr<QORSGResourcesManager>& GetManager() {
  return QORSGContext::Get(GetKey()).GetSGResourcesManager();
}

thread_local constinit const QORRep* original = nullptr;
thread_local constinit bool leavesBounds = false;

}  // namespace

QORSGSerializationScope::QORSGSerializationScope(const ContextPtr& context) : _manager(GetManager()) {
  if (!_manager) return;
  _manager->GetSerializationContextAssociation(GetKey(), _former);
  // The former context must be fetched before this line removes it. The removal happens for null
  // too, which is how a null scope hides an outer context from the thread.
  _manager->UnSetSerializationContextAssociation(GetKey());
  if (context) _manager->SetSerializationContextAssociation(GetKey(), context);
}

QORSGSerializationScope::~QORSGSerializationScope() {
  if (!_manager) return;
  _manager->UnSetSerializationContextAssociation(GetKey());
  if (_former) _manager->SetSerializationContextAssociation(GetKey(), _former);
}

QORSGSerializationScope::ContextPtr QORSGSerializationScope::GetContext() {
  ContextPtr context;
  const auto& manager = GetManager();
  if (manager) manager->GetSerializationContextAssociation(GetKey(), context);
  return context;
}

QORSGSerializationScope::Original::Original(const QORRep& rep) {
  original = &rep;
}

QORSGSerializationScope::Original::~Original() {
  original = nullptr;
}

const QORRep* QORSGSerializationScope::Original::Get() {
  return original;
}

QORSGSerializationScope::NewBounds::NewBounds() {
  leavesBounds = true;
}

QORSGSerializationScope::NewBounds::~NewBounds() {
  leavesBounds = false;
}

bool QORSGSerializationScope::NewBounds::AreWanted() {
  return leavesBounds;
}
