#include "format/QORQMVRep.h"

#include <cstdlib>
#include <deque>
#include <utility>

#include "Engine/VisSGTypes.h"
#include "System/QORILockBytes2.h"
#include "System/QORUuid.h"
#include "format/QORReadWriteQmv.h"
#include "geometry/QOR4x4Matrix.h"
#include "io/QORVizReadQMVDescriptor.h"
#include "materials/QORMaterialApplication.h"
#include "occurrence/VisSGObservableStatus.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DTo3DRep.h"

QORImplementClass(QORQMVRep, QOR3DBagRep);

QORQMVRep::~QORQMVRep() {
  if (_store) _store->Release();
}

QORQMVRep::QORQMVRep(const QORQMVRep& source) : QOR3DBagRep(source) {
  *this = source;
}

QORQMVRep& QORQMVRep::operator=(const QORQMVRep& source) {
  if (this == &source) return *this;
  QOR3DBagRep::operator=(source);
  if (source._store) source._store->AddRef();
  if (_store) _store->Release();
  _store = source._store;
  _url = source._url;
  _currentLevel = source._currentLevel;
  _neededLevel = source._neededLevel;
  _boxMin = source._boxMin;
  _boxMax = source._boxMax;
  _isLoaded = source._isLoaded;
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

QORQMVRep* QORQMVRep::CreateRep(QORILockBytes2* store) {
  QORQMVRep* const rep = CreateRep();
  if (rep && store) {
    store->AddRef();
    rep->_store = store;
  }
  return rep;
}

void QORQMVRep::SetUrl(const char* url) {
  _url = url ? url : "";
}

HRESULT QORQMVRep::SwitchTo(QORVizSemanticLevel level) {
  _neededLevel = static_cast<int>(level);
  const HRESULT result = Load();
  if (SUCCEEDED(result)) _currentLevel = _neededLevel;
  return result;
}

list<QORRep>* QORQMVRep::SafeGetChildren() {
  Load();
  return _children.Size() ? &_children : nullptr;
}

HRESULT QORQMVRep::Load() {
  if (_isLoaded || _children.Size() != 0) return S_OK;
  if (!_store && _url.empty()) return E_FAIL;
  const char* const path = _url.c_str();
  qmvFileStatus* const read = ReadQmvFilesMonothread(_store ? &_store : nullptr, nullptr, nullptr, &path, 1,
                                                     0, 0, QORQMVCompoundStorage);
  QORRep* const root = read->root;
  std::free(read);
  if (!root) return E_FAIL;
  HRESULT result = S_OK;
  if (_isRootOfFile && root->GetMetaObject() == QOR3DBagRep::MetaObject()) {
    for (QORRep* const child : *root->GetChildren()) AddChild(*child);
  } else {
    result = AddChild(*root);
  }
  if (root->GetNbParents() == 0) root->Destroy();
  _isLoaded = SUCCEEDED(result);
  return result;
}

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
  streamer.WriteInt(_currentLevel);
  streamer.WriteFloat(&_boxMin.x, 3);
  streamer.WriteFloat(&_boxMax.x, 3);
}

void QORQMVRep::UnStream(QORStreamer& streamer) {
  QOR3DBagRep::UnStream(streamer);
  SetUrl(streamer.ReadString().ConvertToChar());
  streamer.ReadInt(_currentLevel);
  streamer.ReadFloat(&_boxMin.x, 3);
  streamer.ReadFloat(&_boxMax.x, 3);
  _isLoaded = true;
}

namespace {

// All levels of the children are visited meanwhile.
class AllLevels {
 public:
  AllLevels() : _former(QORRep::GetSemanticLevel()) { QORRep::SetSemanticLevel(-1); }
  AllLevels(const AllLevels&) = delete;
  AllLevels& operator=(const AllLevels&) = delete;
  ~AllLevels() { QORRep::SetSemanticLevel(_former); }

 private:
  const int _former;
};

}  // namespace

void QORQMVRep::TakePlaceOf(QOR3DBagRep& bag) {
  constexpr int AnyMode = -1, AnyPickMode = 0xFFFF;
  QORUuid uuid;
  if (SUCCEEDED(bag.GetUuid(uuid))) SetUuid(uuid);
  if (const QOR4x4Matrix* const matrix = bag.GetMatrix()) SetMatrix(*matrix);
  for (int i = 0; QORRep* const child = (*bag.GetChildren())[i]; ++i) AddChild(*child);
  int flag = 0;
  const int viewMode = bag.ViewMode(AnyMode, &flag);
  SetViewMode(viewMode, 1, flag);
  SetRepPickMode(bag.GetRepPickMode(AnyPickMode), 1);
  SetDIZId(bag.GetDIZId());
  SetNamingContext(bag.GetNamingContext());
  SetBoundingElement(std::as_const(bag).GetBoundingElement());
  SetIsValidTC(bag.GetIsValidTC());
  SetLayerNumber(bag.GetLayerNumber());
  RemoveAllMaterialApplication();
  for (const QORMaterialApplication* const application : bag.GetListOfMaterialApplication())
    AddMaterialApplication(*application);
  SetGraphicAttributeSet(bag.GetRepGAS());
  unsigned inheritance = bag.GetInheritanceMode();
  SetAttribute(VisAttributeID_RepValue, VisDataType_UInt32, &inheritance);
  SetAsSprite(bag.IsASprite());
  SetIn3DBackground(bag.IsIn3DBackground());
  NotifyAttribChange();
  SetWorldScalable(bag.IsWorldScalable());
  NotifyMatrixChange(false);
  SetCompositeRing(bag.GetCompositeRing());
  SetFiltered(bag.IsFiltered());
  SetManipulator(bag.GetManipulator());
  if (QORModelIdentificator* const id = bag.GetIdentificator()) SetNewId(*id);
  _isRootOfFile = true;
}

QORRep* AddQMVRepHeader(const QORVizReadQMVSingleDescriptor& descriptor, QORRep* rep) {
  constexpr int LevelOfFiles = 5;
  if (!rep || !rep->IsA3DRep() || rep->GetMetaObject()->IsAKindOf(QOR2DTo3DRep::MetaObject())) return rep;
  QORQMVRep* const header = descriptor.lockBytes ? QORQMVRep::CreateRep(descriptor.lockBytes)
                                                 : QORQMVRep::CreateRep(descriptor.fileName);
  if (!header) return nullptr;
  header->SetCurrentLevel(LevelOfFiles);
  const AllLevels levels;
  if (rep->GetMetaObject() != QOR3DBagRep::MetaObject()) {
    header->AddChild(*rep);
    return header;
  }
  header->TakePlaceOf(static_cast<QOR3DBagRep&>(*rep));
  rep->Destroy();
  return header;
}

void QORSwitchToQMVReps(QORRep* rep, QORVizSemanticLevel level) {
  std::deque<QORRep*> pending{rep};
  while (!pending.empty()) {
    QORRep* const next = pending.front();
    pending.pop_front();
    if (!next) continue;
    const QORMetaClass* const meta = next->GetMetaObject();
    if (meta->IsAKindOf(QORQMVRep::MetaObject())) {
      static_cast<QORQMVRep*>(next)->SwitchTo(level);
    } else if (meta->IsAKindOf(QOR3DBagRep::MetaObject())) {
      const list<QORRep>& children = *next->GetChildren();
      pending.insert(pending.end(), children.begin(), children.end());
    }
  }
}
