/*
 * Holds the content of one file as children and fetches it when it is asked for. Until then the
 * rep is a link, with neither children nor the mark of being loaded. SwitchTo, SafeGetChildren and
 * AddChild lead to Load, where the first thread reads the file through a LinkArrival, others wait
 * for it, and HangIn hangs in the parts once for all of them. Empty turns the rep into a link
 * again. AddQMVRepHeader puts such a rep on top of content that was just read, and
 * QORSwitchToQMVReps sets the level of the files in a graph.
 */
#include "format/QORQMVRep.h"

#include <cstdio>
#include <cstdlib>
#include <deque>
#include <filesystem>
#include <mutex>
#include <unordered_set>
#include <utility>

#include "System/QORGetEnv.h"
#include "System/QORILockBytes2.h"
#include "System/QORMutex.h"
#include "System/QORReportsAfterLock.h"
#include "culling/QORCullingRender.h"
#include "format/BodySource.h"
#include "format/GuardMemory.h"
#include "format/HeldFile.h"
#include "format/LinkArrival.h"
#include "format/RepSubstitutes.h"
#include "graph/QORParentsLock.h"
#include "graph/QORSceneWalk.h"
#include "io/QORVizReadQMVDescriptor.h"
#include "occurrence/VisSGEdgeEdit.h"
#include "occurrence/VisSGObservableStatus.h"
#include "reps/QORReplaceReps.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DTo3DRep.h"

QORImplementClass(QORQMVRep, QOR3DBagRep);

// For content whose level nobody has set. Stream writes it in place of 0, which would tell
// UnStream that the rep is a link.
static constexpr int LevelOfFiles = 5;

QORQMVRep::~QORQMVRep() {
  if (_store) _store->Release();
}

QORQMVRep::QORQMVRep(const QORQMVRep& source) : QOR3DBagRep(source) {
  *this = source;
}

// The source of bodies and a running arrival aren't copied; a copy that is a link reads the file
// by itself.
QORQMVRep& QORQMVRep::operator=(const QORQMVRep& source) {
  if (this == &source) return *this;
  QOR3DBagRep::operator=(source);
  // Taken before the old one is released, since both reps may hold the same store and this might
  // be its last reference.
  if (source._store) source._store->AddRef();
  if (_store) _store->Release();
  _store = source._store;
  _url = source._url;
  _isNamedByHost = source._isNamedByHost;
  _currentLevel = source._currentLevel;
  _neededLevel = source._neededLevel;
  _boxMin = source._boxMin;
  _boxMax = source._boxMax;
  // Children don't come along, only that there are to be none.
  _isLoaded = _children.Size() != 0 || (source._isLoaded && source._children.Size() == 0);
  _wasGivenBack = source._wasGivenBack;
  _isRootOfFile = source._isRootOfFile;
  return *this;
}

QORQMVRep* QORQMVRep::CreateRep(const char* url) {
  QORQMVRep* const rep = new QORQMVRep;
  if (!rep) return nullptr;
  VisSGObservableStatus::SetObservable(*rep, 1);
  rep->SetUrl(url);
  return rep;
}

// The rep holds a reference to the store until it ends or is assigned another. A null store gives
// a rep that has nothing to load.
QORQMVRep* QORQMVRep::CreateRep(QORILockBytes2* store) {
  QORQMVRep* const rep = CreateRep();
  if (rep && store) {
    store->AddRef();
    rep->_store = store;
  }
  return rep;
}

// Naming by the host is also what allows Load to open the file, so UnStream takes the flag back
// after its call.
void QORQMVRep::SetUrl(const char* url) {
  _url = url ? url : "";
  _isNamedByHost = true;
  if (_source) _source->SetUrl(_url);
}

// Levels below High are content with proxies, the others need the bodies. Content that is already
// full isn't reduced: a lower level then gives S_FALSE and the current level stays.
HRESULT QORQMVRep::SwitchTo(QORVizSemanticLevel level) {
  _neededLevel = static_cast<int>(level);
  const bool isFull = level >= QORVizSemanticLevel::High;
  HRESULT result = Load(!isFull);
  const bool staysFull = SUCCEEDED(result) && !isFull && _children.Size() != 0 &&
                         _currentLevel >= static_cast<int>(QORVizSemanticLevel::High);
  if (staysFull) result = S_FALSE;
  if (FAILED(result) && !_store && !_url.empty() && !_isNamedByHost)
    CheckFailure__("What a file names is opened once the host has named it, too: SetUrl", __FILE__, __LINE__,
                   _url.c_str());
  // Load does nothing for content that came with proxies before, so they are replaced here.
  if (SUCCEEDED(result) && isFull && _source)
    result = FailWithoutMemory(_url.c_str(), [this] { return _source->ReplaceProxies(); });
  // The environment is asked once per process.
  static const bool dumps = QORGetEnv("QORLightSceneGraphDumpSwitch") != nullptr;
  if (dumps) {
    std::fprintf(stderr, "%s: from level %d to %d, result 0x%x\n", _url.empty() ? IsA() : _url.c_str(),
                 _currentLevel, _neededLevel, static_cast<unsigned>(result));
  }
  // After a failure the former level stays, but the needed one is kept: IsReadyForParts loads by
  // it later.
  if (SUCCEEDED(result) && !staysFull) _currentLevel = _neededLevel;
  return result;
}

// Url and store stay, so that the content can be fetched again. The mark set last lets parts be
// added by hand without loading the file first.
void QORQMVRep::Empty() {
  QOR3DBagRep::Empty();
  _source = nullptr;
  _arrival = nullptr;
  _currentLevel = 0;
  _isLoaded = false;
  _wasGivenBack = true;
}

// A link to an existing file gets its content first. Otherwise the new part would end its being a
// link, and the content would never come.
HRESULT QORQMVRep::AddChild(QORRep& child) {
  return IsReadyForParts() ? QOR3DBagRep::AddChild(child) : E_FAIL;
}

HRESULT QORQMVRep::AddChild(QORRep* child) {
  return IsReadyForParts() ? QOR3DBagRep::AddChild(child) : E_FAIL;
}

// Who hangs in the content himself sets its level before.
bool QORQMVRep::IsReadyForParts() {
  if (!IsLink() || _wasGivenBack || _currentLevel != 0) return true;
  std::error_code error;
  // There is nothing to wait for without a name, or when the host names a file that doesn't exist
  // yet, as for a rep that is filled to be saved. A name out of another file goes on to Load,
  // which refuses it, so the part is turned away.
  if (!_store && (_url.empty() || (_isNamedByHost && !std::filesystem::exists(_url, error)))) return true;
  if (SUCCEEDED(Load(_neededLevel < static_cast<int>(QORVizSemanticLevel::High)))) return true;
  CheckFailure__("Parts can't be added before the content of this file has come", __FILE__, __LINE__,
                 _url.c_str());
  return false;
}

// Null stands for a failure as well as for no children. Content that came with proxies is handed
// out with them.
list<QORRep>* QORQMVRep::SafeGetChildren() {
  return SUCCEEDED(Load(false)) && _children.Size() != 0 ? &_children : nullptr;
}

HRESULT QORQMVRep::Load(bool withProxies) {
  // Pairs with the release at the end of HangIn: who sees the mark sees the finished children
  // without a lock. S_FALSE means loaded but empty.
  if (_isLoaded.load(std::memory_order_acquire)) return _children.Size() != 0 ? S_OK : S_FALSE;
  // A name that came out of a file isn't opened. Parts added by hand still count as content.
  if (!_store && (_url.empty() || !_isNamedByHost)) return _children.Size() != 0 ? S_OK : E_FAIL;
  return FailWithoutMemory(_url.c_str(), [&] {
    const QORReportsAfterLock reports;  // a sink may wait for others who come to the link
    bool isNew;
    const std::shared_ptr<LinkArrival> arrival = FindArrival(isNew);
    // The content has come in the meantime. isNew isn't set in this case, so it can't be asked
    // before.
    if (!arrival) return S_OK;
    // The first thread decides about proxies for all who wait; SwitchTo replaces them for one that
    // needs more.
    const bool isRead =
        isNew ? arrival->ReadFile(*this, _store, _url.c_str(), withProxies, _isRootOfFile) : arrival->Await();
    return isRead ? HangIn(*arrival) : E_FAIL;
  });
}

std::shared_ptr<LinkArrival> QORQMVRep::FindArrival(bool& isNew) {
  std::shared_ptr<LinkArrival> failed;  // ends after the lock
  const std::lock_guard lock(QORArrivalLock::GetMutex());
  // Asked under the lock that HangIn holds while it fills the children and drops the arrival.
  // Without it, a thread could miss both and read the file a second time.
  if (!IsLink()) return nullptr;
  // A failed arrival is replaced, so each later call tries again.
  isNew = !_arrival || _arrival->HasFailed();
  if (isNew) failed = std::exchange(_arrival, std::make_shared<LinkArrival>());
  return _arrival;
}

// An edit that frames wait for, and that observers of the scene hear of.
HRESULT QORQMVRep::HangIn(LinkArrival& arrival) {
  // Done before the culling mutex is taken, so that frames don't wait for this as well.
  QORArrivalLock::AwaitOthers();
  const std::lock_guard culling(QORCullingRender::GetCullingMutex());
  // An observer that hears of a part may read the scene.
  if (!IsLink() || std::exchange(arrival.isHangingIn, true)) return S_OK;
  const VisSGEdgeEdit edit(*this);
  // Links to the parent can run out of memory, so they come before the children change.
  try {
    // The look stays as it is: others read it.
    for (QORRep* const part : arrival.parts) part->AddParent(this);
  } catch (...) {
    for (QORRep* const part : arrival.parts) part->RemoveParent(*this);
    // Lets the next thread that has waited try it again.
    arrival.isHangingIn = false;
    throw;
  }
  _source = std::move(arrival.source);
  _currentLevel = static_cast<int>(arrival.hasProxies ? QORVizSemanticLevel::LSG : QORVizSemanticLevel::High);
  // Always taken after the culling mutex; the other order elsewhere could lock up both threads.
  const std::lock_guard lock(QORArrivalLock::GetMutex());
  // Some may walk past without waiting: the array stays the same while parts are added.
  _children.swap(arrival.room);
  for (QORRep* const part : arrival.parts) _children.Append(part);
  arrival.parts.Empty();
  {
    const QORParentsLock parents;  // windows that show the scene come and go
    SetInvalid();
  }
  arrival.End();
  // The caller still holds the arrival, so the reference stays good.
  _arrival = nullptr;
  // Comes last, since Load goes on without any lock once it sees this. It is needed besides the
  // children because a file may have none.
  _isLoaded.store(true, std::memory_order_release);
  return S_OK;
}

bool QORQMVRep::IsLink() const {
  return !_isLoaded && _children.Size() == 0;
}

// Follows only the first parent at each step and doesn't consider the rep itself. Null when the
// top is reached.
QORQMVRep* QORQMVRep::FindAbove(const QORRep& rep) {
  for (QORRep* above = rep.GetRepParents(0); above; above = above->GetRepParents(0)) {
    if (auto* const file = QORSysDynamicCast<QORQMVRep>(above)) return file;
  }
  return nullptr;
}

// The box is a stored one, so a link has it before its content is loaded.
void QORQMVRep::GetBoundingBox(QORMathPointf& min, QORMathPointf& max) const {
  min = _boxMin;
  max = _boxMax;
}
void QORQMVRep::SetBoundingBox(const QORMathPointf& min, const QORMathPointf& max) {
  _boxMin = min;
  _boxMax = max;
}

void QORQMVRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DBagRep::Stream(streamer, writeTag);
  streamer.WriteString(_url.c_str());
  if (IsLink() && _store && _url.empty())
    streamer.ReportLoss(
        "Files don't name byte stores: a part whose content was given back to one is saved without it");
  // A link writes 0, parts hung in by hand at level 0 write 5, others their own level. UnStream
  // takes anything but 0 as loaded.
  streamer.WriteInt(IsLink() ? 0 : _currentLevel == 0 ? LevelOfFiles : _currentLevel);
  streamer.WriteFloat(&_boxMin.x, 3);
  streamer.WriteFloat(&_boxMax.x, 3);
}

void QORQMVRep::UnStream(QORStreamer& streamer) {
  QOR3DBagRep::UnStream(streamer);
  SetUrl(streamer.ReadString().ConvertToChar());
  streamer.ReadInt(_currentLevel);
  streamer.ReadFloat(&_boxMin.x, 3);
  streamer.ReadFloat(&_boxMax.x, 3);
  // Has to follow SetUrl, which sets it. The file may then name another one, but only the host can
  // have that opened.
  _isNamedByHost = false;
  _isLoaded = _currentLevel != 0;
}

QORRep* AddQMVRepHeader(const QORVizReadQMVSingleDescriptor& descriptor, QORRep* rep) {
  // The content of a buffer can't be fetched again later, so it gets no file to return to.
  const bool canReadAgain = !descriptor.buffer && (descriptor.lockBytes || descriptor.fileName);
  return AddQMVRepHeader(
      descriptor, rep,
      canReadAgain ? std::make_shared<HeldFile>(descriptor.lockBytes, descriptor.fileName) : nullptr);
}

QORRep* AddQMVRepHeader(const QORVizReadQMVSingleDescriptor& descriptor, QORRep* rep,
                        std::shared_ptr<HeldFile> file) {
  // Null, reps that aren't 3D and 2D ones wrapped as 3D come back as they are, without a header.
  if (!rep || !rep->IsA3DRep() || rep->GetMetaObject()->IsAKindOf(QOR2DTo3DRep::MetaObject())) return rep;
  QORQMVRep* const header = descriptor.lockBytes ? QORQMVRep::CreateRep(descriptor.lockBytes)
                                                 : QORQMVRep::CreateRep(descriptor.fileName);
  if (!header) return nullptr;
  // Level and mark have to be set before AddChild below, which would otherwise take the header for
  // a link and read the file again.
  header->SetCurrentLevel(LevelOfFiles);
  header->_isLoaded = true;
  const QORAllSemanticLevels levels;
  const std::vector<QORRep*> bodies = file ? RepSubstitutes::FindBodies(*rep) : std::vector<QORRep*>();
  // Only a plain bag is replaced by the header. A rep of a derived class may carry more than
  // children, so it stays and hangs below.
  if (rep->GetMetaObject() == QOR3DBagRep::MetaObject()) {
    QORReplaceReps({{{rep, header}}});
    header->_isRootOfFile = true;
  } else {
    header->AddChild(*rep);
  }
  header->_source = BodySource::MakeProxies(std::move(file), bodies, header);
  return header;
}

// Goes through the graph breadth first and visits a shared rep once, which also ends it on cycles.
// The result of a single file is dropped, so one that fails doesn't keep the others from being
// switched.
void QORSwitchToQMVReps(QORRep* rep, QORVizSemanticLevel level) {
  std::unordered_set<const QORRep*> known;
  std::deque<QORRep*> pending{rep};
  while (!pending.empty()) {
    QORRep* const next = pending.front();
    pending.pop_front();
    if (!next || !known.insert(next).second) continue;
    const QORMetaClass* const meta = next->GetMetaObject();
    // Asked before the plain bag, from which this class derives: what lies below a file rep isn't
    // entered here.
    if (meta->IsAKindOf(QORQMVRep::MetaObject())) {
      static_cast<QORQMVRep*>(next)->SwitchTo(level);
    } else if (meta->IsAKindOf(QOR3DBagRep::MetaObject())) {
      const list<QORRep>& children = *next->GetChildren();
      pending.insert(pending.end(), children.begin(), children.end());
    }
  }
}
