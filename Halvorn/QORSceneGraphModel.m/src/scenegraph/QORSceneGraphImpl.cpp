/*
 * Keeps one root rep together with what is made for it on demand: index, metadata, element paths
 * and visual scene. A new root comes in through AttachTo, which first clears the former one;
 * DetachFrom and Clear both end in Leave, which drops the derived objects and then the root. How a
 * root is given up depends on whether reps count their references, and on whether it is the
 * display bag. Objects made on demand are created under _mutex, and loading and importing hand
 * this graph to the readers, which attach the root themselves.
 */
#include "scenegraph/QORSceneGraphImpl.h"

#include <filesystem>
#include <mutex>
#include <new>
#include <utility>

#include "System/QORFiles.h"
#include "System/QORUnicodeString.h"
#include "base/QORVisBaseEnv.h"
#include "citygml/QORReadWriteCityGML.h"
#include "format/QORDescribeQmv.h"
#include "format/QORReadWriteQmv.h"
#include "graph/QORBagChildren.h"
#include "graph/QORRep.h"
#include "graph/QORRootReferences.h"
#include "reps/QOR3DBagRep.h"
#include "scenegraph/QORSGElementPaths.h"
#include "scenegraph/QORSGReadWriteTransaction.h"
#include "scenegraph/QORSGRepLinks.h"
#include "scenegraph/QORSGVisuTransaction.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "scenegraph/QORSceneGraphMetaDataManager.h"
#include "scenegraph/QORVisScene.h"
#include "scenegraph/_SGLogger.h"
#include "stream/QORSGExtendedData.h"

namespace {

constexpr int FullLevel = static_cast<int>(QORVizSemanticLevel::High);

}  // namespace

QORSceneGraphImpl::QORSceneGraphImpl() = default;

QORSceneGraphImpl::~QORSceneGraphImpl() {
  Clear();
}

HRESULT QORSceneGraphImpl::AttachTo(QORRep* root) {
  if (!root) return E_INVALIDARG;
  // Attaching the same root again must stop here: going on would take a second hold and clear the
  // content.
  if (root == _root) return S_OK;
  QORRootReferences::Hold(*root);  // the former root may be all that keeps it
  Clear();
  _root = root;
  // The bag may itself be the root, and then it must not become its own child.
  if (_displayBag && root != _displayBag) _displayBag->AddChild(root);
  return S_OK;
}

HRESULT QORSceneGraphImpl::DetachFrom(QORRep* root) {
  if (!root || root != _root) return E_FAIL;
  DestroyScene();
  // Without counted links Leave would destroy the rep, which the caller keeps.
  if (!QORVisBaseEnv::IsQORRepAddRefReleaseMode()) {
    // Taking the root out of the bag and setting _root to null here makes the Leave below drop
    // only the index, the metadata and the other derived objects.
    if (_displayBag && root != _displayBag) _displayBag->RemoveChild(root);
    root->SetBelongsToGraph(true);
    _root = nullptr;
  }
  return Leave();
}

// First of all, and still in its place: it deletes its actors by transactions.
void QORSceneGraphImpl::DestroyScene() {
  delete _scene;
  // Set to null only after the delete: while the graph is displayed, GetVisScene would make a new
  // scene for a caller that finds null during the teardown.
  _scene = nullptr;
  // Expires the weak pointers handed out by GetWeakPointer.
  _self.reset();
}

HRESULT QORSceneGraphImpl::Clear() {
  DestroyScene();
  // The viewpoint keeps its bag: what hangs below it goes as with any other root.
  if (_displayBag && _root == _displayBag) {
    // Leave neither removes nor destroys a root that is the display bag when links are not
    // counted, so its children have to go here.
    QORBagChildren::Clear(*_displayBag, *_displayBag->GetChildren());
    _displayBag->SetInvalid();
  }
  return Leave();
}

// Safe to call without a root: the derived objects are dropped all the same, and S_OK is answered.
// AttachTo relies on that through Clear.
HRESULT QORSceneGraphImpl::Leave() {
  DestroyScene();
  // These were made for the present root and must go before it does; _paths, for one, was built on
  // its pointer.
  _index.reset();
  _metadata.reset();
  _paths.reset();
  SetSGExtendedData(nullptr);
  // _root is null before the rep is released or destroyed, so whoever asks for the root meanwhile
  // gets null instead of a rep that is ending.
  QORRep* const root = std::exchange(_root, nullptr);
  if (!root) return S_OK;
  if (_displayBag && root != _displayBag) _displayBag->RemoveChild(root);
  // With counted references this gives back the hold that AttachTo took, and the rep lives on if
  // somebody else holds it. Otherwise the graph destroys its root, except for the bag, which
  // belongs to the viewpoint.
  if (QORVisBaseEnv::IsQORRepAddRefReleaseMode())
    QORRootReferences::Leave(*root);
  else if (root != _displayBag)
    root->Destroy();
  return S_OK;
}

void QORSceneGraphImpl::SetSGExtendedData(QORSGExtendedData* data) {
  // The new reference is taken before the old one is released, so setting the same object again is
  // harmless: a count of 1 goes to 2 and back to 1, where the reverse order would reach 0 and end
  // it.
  if (data) data->AddRef();
  if (_extendedData) _extendedData->Release();
  _extendedData = data;
}

QORSceneGraphIndex* QORSceneGraphImpl::GetIndex() {
  const std::lock_guard lock(_mutex);
  if (!_index) _index = std::make_unique<QORSceneGraphIndex>(this);
  return _index.get();
}

QORSceneGraphMetaDataManager* QORSceneGraphImpl::GetMetadataManager() {
  const std::lock_guard lock(_mutex);
  if (!_metadata) _metadata = std::make_unique<QORSceneGraphMetaDataManager>(this);
  return _metadata.get();
}

QORVisScene* QORSceneGraphImpl::GetVisScene() {
  const std::lock_guard lock(_mutex);
  // _displayed matters only for making the scene. One that exists is still answered after the flag
  // is taken back, until DestroyScene ends it.
  if (!_scene && _displayed) _scene = new QORVisScene;
  return _scene;
}

QORVisSceneImpl* QORSceneGraphImpl::GetVisSceneImpl() {
  return GetVisScene() ? _scene->GetImpl() : nullptr;
}

std::weak_ptr<QORSceneGraphImpl> QORSceneGraphImpl::GetWeakPointer() {
  const std::lock_guard lock(_mutex);
  // The deleter does nothing, so resetting _self expires the weak pointers without destroying the
  // graph.
  if (!_self) _self.reset(this, [](QORSceneGraphImpl*) {});
  return _self;
}

bool QORSceneGraphImpl::IsA(const QORRep* rep, const char* className) {
  return rep && rep->IsAKindOf(className);
}

bool QORSceneGraphImpl::IsAQOR3DBagRep(const QORRep* rep) {
  return rep && rep->GetMetaObject()->IsAKindOf(QOR3DBagRep::MetaObject());
}

// Transactions.

template <class Transaction>
HRESULT QORSceneGraphImpl::Create(Transaction*& transaction) {
  // A failed allocation leaves null in the caller's pointer and is answered as E_OUTOFMEMORY
  // instead of an exception.
  transaction = new (std::nothrow) Transaction(this);
  return transaction ? S_OK : E_OUTOFMEMORY;
}

template <class Transaction>
HRESULT QORSceneGraphImpl::Close(Transaction*& transaction) {
  if (!transaction) return E_INVALIDARG;
  // The caller's pointer is null before the destructor runs, so a second close with it answers
  // E_INVALIDARG and deletes nothing twice.
  delete std::exchange(transaction, nullptr);
  return S_OK;
}

HRESULT QORSceneGraphImpl::CreateReadOnlyTransaction(QORSGReadOnlyTransaction*& transaction) {
  return Create(transaction);
}

HRESULT QORSceneGraphImpl::CreateReadWriteTransaction(QORSGReadWriteTransaction*& transaction) {
  return Create(transaction);
}

HRESULT QORSceneGraphImpl::CreateVisuTransaction(QORSGVisuTransaction*& transaction) {
  return Create(transaction);
}

HRESULT QORSceneGraphImpl::CloseTransaction(QORSGReadOnlyTransaction*& transaction) {
  return Close(transaction);
}

HRESULT QORSceneGraphImpl::CloseTransaction(QORSGReadWriteTransaction*& transaction) {
  return Close(transaction);
}

HRESULT QORSceneGraphImpl::CloseTransaction(QORSGVisuTransaction*& transaction) {
  return Close(transaction);
}

// Element identifiers.

bool QORSceneGraphImpl::ContainsRep(QORRep* rep) const {
  return _root && QORSGLeadsUpTo(rep, _root);
}

QORSGElementPaths& QORSceneGraphImpl::GetElementPaths() {
  // Built on the root of this moment and kept for later calls. One made while there was no root
  // does not outlast the next AttachTo, whose Clear resets it.
  if (!_paths) _paths = std::make_unique<QORSGElementPaths>(_root);
  _paths->Refresh();
  return *_paths;
}

HRESULT QORSceneGraphImpl::GetElementID(QORUnicodeString& id, QORRep* rep) {
  const std::lock_guard lock(_mutex);
  std::string text;
  const HRESULT result = GetElementPaths().GetID(rep, text);
  // The id is overwritten on failure too, so the caller has to look at the result first.
  id = QORUnicodeString(text);
  return result;
}

HRESULT QORSceneGraphImpl::GetElementFromID(const QORUnicodeString& id, QORRep*& rep) {
  const std::lock_guard lock(_mutex);
  rep = GetElementPaths().FindRepFromPath(id.ConvertToChar());
  return rep ? S_OK : E_FAIL;
}

unsigned QORSceneGraphImpl::GetElementIndex(QORRep* rep, QOR3DBagRep* bag) {
  if (!rep || !bag) return 0;
  const list<QORRep>& children = *bag->GetChildren();
  // Counts from the other end of the list: of three children, the one found at 0 has position 2
  // and the one found at 2 has position 0. A search result of -1 gives 3 - 1 + 1 = 3, the number
  // of children.
  return children.Size() - 1 - children.FindUnique(rep);
}

// Files.

HRESULT QORSceneGraphImpl::TakeRoot(QORRep* root) {
  // A reader that failed answers no root, so there is no reference to give back.
  if (!root) return E_FAIL;
  // The reader attached it; the reference of its creation is left over.
  if (QORVisBaseEnv::IsQORRepAddRefReleaseMode()) root->Release();
  return S_OK;
}

// Both forms use one reader: this one passes a path and no buffer, the other a buffer with its
// size and no path.
HRESULT QORSceneGraphImpl::LoadFromQMV(const QORUnicodeString& path, int accessMode) {
  return TakeRoot(
      QmvReadMain(accessMode, FullLevel, path.CastToCharPtr(), nullptr, 0, nullptr, nullptr, 0, this).root);
}

HRESULT QORSceneGraphImpl::LoadFromQMV(const char* buffer, int size, int accessMode) {
  return TakeRoot(QmvReadMain(accessMode, FullLevel, nullptr, buffer, static_cast<unsigned>(size), nullptr,
                              nullptr, 0, this)
                      .root);
}

HRESULT QORSceneGraphImpl::SaveToQMV(const QORUnicodeString& path) {
  // Has to be asked here, since the longer form answers E_FAIL for a graph without root.
  if (!_root) return S_OK;
  QORQMVSetting settings(QORQMVSetting::Usual);
  return SaveToQMV(path, settings, nullptr, QORDescribeQmv::GetCurrentVersion());
}

HRESULT QORSceneGraphImpl::SaveToQMV(const QORUnicodeString& path, QORQMVSetting& settings,
                                     QORSettingQmv* unused, QORVizTargetQMV target, QORQmvHeader* header,
                                     QORVizQMVAccessMode accessMode) {
  if (!_root) return E_FAIL;
  return QmvWriteMain(_root, accessMode, target, path.CastToCharPtr(), settings, unused, header, this) == 0
             ? S_OK
             : E_FAIL;
}

HRESULT QORSceneGraphImpl::SaveToQMV(char*& buffer, unsigned& size, QORQMVSetting& settings,
                                     QORSettingQmv* unused, QORVizTargetQMV target, QORQmvHeader* header,
                                     QORVizQMVAccessMode accessMode) {
  // Without a root, buffer and size stay as the caller set them.
  if (!_root) return E_FAIL;
  const int status = QmvWriteMain(_root, accessMode, target, buffer, size, settings, unused, header, this);
  return status == 0 ? S_OK : E_FAIL;
}

HRESULT QORSceneGraphImpl::ImportFromFile(const QORUnicodeString& path) {
  const _SGLogger::Group group("ImportFromFile");
  const std::filesystem::path file = QORNativePath(path);
  // The form with an error code answers false for a path that is missing or can't be queried,
  // where the other form could throw.
  if (std::error_code error; !std::filesystem::is_regular_file(file, error)) {
    g_Logger.Log(_SGLogger::Error, "ImportFromFile: the path is either missing or not a file: " + path);
    return E_FAIL;
  }
  // The extension comes with its dot: "city.GML" gives ".GML", then "GML", then "gml", so the case
  // of the letters doesn't matter.
  QORUnicodeString extension = QORUnicodeString(file.extension().c_str()).GetSubString(1);
  extension.ToLower();
  if (extension == "gml") return CityGMLImport(path, this);
  g_Logger.Log(_SGLogger::Error, "ImportFromFile: unsupported extension: " + extension + " (" + path + ")");
  return E_FAIL;
}

HRESULT QORSceneGraphImpl::ExportToFile(const QORUnicodeString& path) {
  const _SGLogger::Group group("ExportToFile");
  g_Logger.Log(_SGLogger::Error, "ExportToFile: there is no format to export to: " + path);
  return E_FAIL;
}
