/*
 * Gives occurrences their ids and tells one notifier of their creation, change and deletion,
 * either at once or gathered until Dispatch. Announce makes the entry that Report and Withdraw use
 * later; in asynchronous mode Postpone merges their flags there. What the notifier answers to a
 * creation is kept as user data and comes back with later calls. A node carries its index plus
 * one, and 0 while it has no entry.
 */
#include "occurrence/VisSGNotifTable.h"

#include "System/QORFatalError.h"
#include "occurrence/VisSGOccurrenceObserver.h"

IVisSGOccurrenceNotifier::~IVisSGOccurrenceNotifier() {
  SetObserver(nullptr, false);
}

IVisSGOccurrenceNotifier& IVisSGOccurrenceNotifier::operator=(const IVisSGOccurrenceNotifier& other) {
  if (_observer == other._observer) return *this;
  SetObserver(nullptr, false);
  // Only the pointer is copied, not the registration: the table knows one notifier, and that
  // remains the other.
  _observer = other._observer;
  return *this;
}

void IVisSGOccurrenceNotifier::SetObserver(VisSGOccurrenceObserver* observer, bool asynchronous) {
  if (_isRegistered) _observer->RemoveOccurrencesObserver(this);
  _observer = observer;
  if (observer) observer->AddOccurrencesObserver(this, asynchronous);
}

void VisSGNotifTable::SetNotifier(IVisSGOccurrenceNotifier* notifier, bool asynchronous) {
  // The former notifier is detached without any call for the occurrences it knew.
  if (_notifier) _notifier->_observer = nullptr, _notifier->_isRegistered = false;
  for (const uint32_t id : std::exchange(_pendingIds, {})) {
    // Withdraw left these ids taken until their deletion was told. Nobody will hear of it now, so
    // they are freed here.
    if (_entries[id].pending.HasOccurrenceDeletion()) FreeID(id);
  }
  // Nodes that exist already are unknown to the new notifier: it hears neither changes nor
  // deletions of them.
  for (Entry& entry : _entries) entry = {entry.node, nullptr, {}, false};
  _pendingMaterials.clear();
  _notifier = notifier;
  _isAsynchronous = asynchronous;
  if (notifier) notifier->_observer = &_observer, notifier->_isRegistered = true;
}

void* VisSGNotifTable::GetUserData(const Node& node) const {
  return node.GetNodeIdSafe() ? _entries[node.GetNodeId() - 1].userData : nullptr;
}

void VisSGNotifTable::FreeID(uint32_t id) {
  _entries[id] = {};
  _ids.Free(id, 1);
  _entries.resize(static_cast<uint32_t>(_ids.GetMaxId() + 1));
}

void VisSGNotifTable::Postpone(uint32_t id, Flags flags) {
  // Listed with the first flag only, so an id occurs once however often it changes. The flags
  // mustn't be empty, or it would be listed again.
  if (_entries[id].pending.IsEmpty()) _pendingIds.push_back(id);
  _entries[id].pending |= flags;
}

void VisSGNotifTable::Announce(Node& node, Flags flags) {
  const uint32_t id = _ids.Alloc(1);
  QORAssertFatal(id != AllocInjection::vCoalescentAllocator::InvalidId);
  // An id may lie one past the end at most, as the entries grow by one.
  if (id == _entries.size()) _entries.emplace_back();
  _entries[id] = {&node, nullptr, {}, _notifier != nullptr};
  node.SetNodeId(id + 1);
  ++_counters.alive;
  if (_isAsynchronous) {
    ++_counters.created;
    flags.SetOccurrenceCreation();
    Postpone(id, flags);
  } else if (_notifier) {
    _entries[id].userData = _notifier->OnOccurrenceCreated(&_observer, &node, flags);
  }
}

void VisSGNotifTable::Withdraw(Node& node) {
  if (node.GetNodeId() == 0) return;
  const uint32_t id = node.GetNodeId() - 1;
  node.SetNodeId(0);
  --_counters.alive;
  Entry& entry = _entries[id];
  entry.node = nullptr;
  // The id stays taken until Dispatch, which needs the user data in the entry; a new node can't
  // get it before then.
  if (_isAsynchronous && entry.isKnown) {
    ++_counters.deleted;
    Flags deletion;
    deletion.SetOccurrenceDeletion();
    return Postpone(id, deletion);
  }
  // Only a notifier makes entries known, and SetNotifier resets that, so there is one here.
  if (entry.isKnown) _notifier->OnOccurrenceDeleted(&_observer, entry.userData);
  FreeID(id);
}

void VisSGNotifTable::Report(Node& node, Flags flags) {
  const uint32_t id = node.GetNodeId() - 1;
  if (node.GetNodeId() == 0 || !_entries[id].isKnown || flags.IsEmpty()) return;
  _counters.modified += _isAsynchronous;
  _isAsynchronous ? Postpone(id, flags) : Deliver(id, flags);
}

void VisSGNotifTable::Deliver(uint32_t id, Flags flags) {
  // A copy, since a notifier that adds occurrences could make the entries move.
  const Entry entry = _entries[id];
  const bool reorders = flags.HasDrawOrderUpdate();
  flags.SetDrawOrderUpdate(false);
  if (!flags.IsEmpty()) _notifier->OnOccurrenceModified(&_observer, entry.node, flags, entry.userData);
  // The draw order has a call of its own, after the other changes; if it is all that changed, this
  // is the only call.
  if (reorders) _notifier->OnOccurrencesDrawOrderModified(entry.node, entry.userData);
}

void VisSGNotifTable::ReportResources(VisSGFeatureType kind, unsigned iBegin, unsigned iEnd) {
  if (!_notifier) return;
  if (!_isAsynchronous) return _notifier->OnResourcesModified(&_observer, kind, iBegin, iEnd);
  if (kind != VisSGFeature_Material) return;
  // Only the first number is kept, so a range mustn't hold more than one.
  QORAssertFatal(iEnd - iBegin <= 1);
  _pendingMaterials.insert(iBegin);
}

void VisSGNotifTable::Dispatch() {
  // Swapped out first, so that ids postponed during the calls go into a new list.
  QORLargeVector<uint32_t> ids = std::exchange(_pendingIds, {});
  std::ranges::sort(ids);
  for (const uint32_t id : ids) {
    const Entry entry = _entries[id];
    // Deletions are told before all else. An occurrence created and deleted since the last time
    // has both flags: the notifier hears nothing of it, and its id is just freed below.
    if (entry.pending.HasOccurrenceDeletion() && !entry.pending.HasOccurrenceCreation())
      _notifier->OnOccurrenceDeleted(&_observer, entry.userData);
  }
  for (const uint32_t id : ids) {
    const Flags flags = std::exchange(_entries[id].pending, {});
    if (flags.HasOccurrenceDeletion()) {
      FreeID(id);
    } else if (flags.HasOccurrenceCreation()) {
      _entries[id].userData = _notifier->OnOccurrenceCreated(&_observer, _entries[id].node, flags);
    } else {
      Deliver(id, flags);
    }
  }
  // The other counts start again from 0; the occurrences alive remain.
  _counters = {.alive = _counters.alive};
  for (const uint32_t id : std::exchange(_pendingMaterials, {}))
    _notifier->OnResourcesModified(&_observer, VisSGFeature_Material, id, id + 1);
}

uint64_t VisSGNotifTable::GetSizeInBytes() const {
  return sizeof *this + _ids.GetSizeInBytes(0) + _entries.capacity() * sizeof(Entry);
}
