#pragma once

#include <memory>

#include "System/QORMutex.h"
#include "System/QORSysTypes.h"
#include "stream/QORQMVSetting.h"

class QOR3DBagRep;
class QORQmvHeader;
class QORRep;
class QORSGElementPaths;
class QORSGExtendedData;
class QORSGReadOnlyTransaction;
class QORSGReadWriteTransaction;
class QORSGVisuTransaction;
class QORSceneGraphIndex;
class QORSceneGraphMetaDataManager;
class QORUnicodeString;
class QORVisScene;
class QORVisSceneImpl;

// What stands behind a QORSceneGraph, for transactions, readers and writers.
class QOR_EXPORT QORSceneGraphImpl {
 public:
  QORSceneGraphImpl();
  QORSceneGraphImpl(const QORSceneGraphImpl&) = delete;
  QORSceneGraphImpl& operator=(const QORSceneGraphImpl&) = delete;
  virtual ~QORSceneGraphImpl();

  HRESULT AttachTo(QORRep* root);
  HRESULT DetachFrom(QORRep* root);
  HRESULT Clear();
  QORRep* GetRootRep() const { return _root; }

  HRESULT CreateReadOnlyTransaction(QORSGReadOnlyTransaction*& transaction);
  HRESULT CreateReadWriteTransaction(QORSGReadWriteTransaction*& transaction);
  HRESULT CreateVisuTransaction(QORSGVisuTransaction*& transaction);
  HRESULT CloseTransaction(QORSGReadOnlyTransaction*& transaction);
  HRESULT CloseTransaction(QORSGReadWriteTransaction*& transaction);
  HRESULT CloseTransaction(QORSGVisuTransaction*& transaction);

  // Made at the first call.
  QORSceneGraphIndex* GetIndex();
  QORSceneGraphMetaDataManager* GetMetadataManager();
  // The same, but only while the graph is displayed.
  QORVisScene* GetVisScene();
  QORVisSceneImpl* GetVisSceneImpl();
  // For reps that may outlive their place here: it expires when the root goes.
  std::weak_ptr<QORSceneGraphImpl> GetWeakPointer();

  bool ContainsRep(QORRep* rep) const;
  // Element identifiers, see QORSGElementPaths.
  HRESULT GetElementID(QORUnicodeString& id, QORRep* rep);
  HRESULT GetElementFromID(const QORUnicodeString& id, QORRep*& rep);
  // The position of a child; the number of children for another rep.
  static unsigned GetElementIndex(QORRep* rep, QOR3DBagRep* bag);

  // Tessellated-geometry files, see QORSceneGraph. A file that can't be read changes nothing.
  HRESULT LoadFromQMV(const QORUnicodeString& path, QORVizQMVAccessMode accessMode = QORQMVCompoundStorage);
  HRESULT LoadFromQMV(const char* buffer, int size, QORVizQMVAccessMode accessMode = QORQMVCompoundStorage);
  HRESULT SaveToQMV(const QORUnicodeString& path);
  // `target` is a version of the format; without a header the file gets one of the current settings. The
  // second form answers a block for the caller to free.
  HRESULT SaveToQMV(const QORUnicodeString& path, QORQMVSetting& settings, QORSettingQmv* unused,
                    QORVizTargetQMV target, QORQmvHeader* header = nullptr,
                    QORVizQMVAccessMode accessMode = QORQMVCompoundStorage);
  HRESULT SaveToQMV(char*& buffer, unsigned& size, QORQMVSetting& settings, QORSettingQmv* unused,
                    QORVizTargetQMV target, QORQmvHeader* header = nullptr,
                    QORVizQMVAccessMode accessMode = QORQMVCompoundStorage);
  HRESULT ImportFromFile(const QORUnicodeString& path);
  HRESULT ExportToFile(const QORUnicodeString& path);

  // Of a graph that a viewpoint shows: whatever becomes the root hangs below this bag, unless it is that bag.
  void SetDisplayBag(QOR3DBagRep* bag) { _displayBag = bag; }
  void SetDisplayed(unsigned char displayed) { _displayed = displayed; }
  unsigned char IsDisplayed() const { return _displayed; }
  // Holds a reference.
  void SetSGExtendedData(QORSGExtendedData* data);
  QORSGExtendedData* GetSGExtendedData() const { return _extendedData; }

  // Whether the rep is of this class or of one derived from it; null is not.
  static bool IsA(const QORRep* rep, const char* className);
  static bool IsAQOR3DBagRep(const QORRep* rep);
  static bool IsAQOR2DBagRep(const QORRep* rep) { return IsA(rep, "QOR2DBagRep"); }
  static bool IsAQOR2DCustomRep(const QORRep* rep) { return IsA(rep, "QOR2DCustomRep"); }
  static bool IsAQOR2DTo3DRep(const QORRep* rep) { return IsA(rep, "QOR2DTo3DRep"); }
  static bool IsAQOR3DAxisRep(const QORRep* rep) { return IsA(rep, "QOR3DAxisRep"); }
  static bool IsAQOR3DBagRepWithToleranceScale(const QORRep* rep) {
    return IsA(rep, "QOR3DBagRepWithToleranceScale");
  }
  static bool IsAQOR3DCanonicalRep(const QORRep* rep) { return IsA(rep, "QOR3DCanonicalRep"); }
  static bool IsAQOR3DCuboidRep(const QORRep* rep) { return IsA(rep, "QOR3DCuboidRep"); }
  static bool IsAQOR3DCurveRep(const QORRep* rep) { return IsA(rep, "QOR3DCurveRep"); }
  static bool IsAQOR3DCurvedPipeRep(const QORRep* rep) { return IsA(rep, "QOR3DCurvedPipeRep"); }
  static bool IsAQOR3DCustomRep(const QORRep* rep) { return IsA(rep, "QOR3DCustomRep"); }
  static bool IsAQOR3DCylinderRep(const QORRep* rep) { return IsA(rep, "QOR3DCylinderRep"); }
  static bool IsAQOR3DFilterBagRep(const QORRep* rep) { return IsA(rep, "QOR3DFilterBagRep"); }
  static bool IsAQOR3DGeomRep(const QORRep* rep) { return IsA(rep, "QOR3DGeomRep"); }
  static bool IsAQOR3DLineRep(const QORRep* rep) { return IsA(rep, "QOR3DLineRep"); }
  static bool IsAQOR3DPlanRep(const QORRep* rep) { return IsA(rep, "QOR3DPlanRep"); }
  static bool IsAQOR3DPointCloudRep(const QORRep* rep) { return IsA(rep, "QOR3DPointCloudRep"); }
  static bool IsAQOR3DPointRep(const QORRep* rep) { return IsA(rep, "QOR3DPointRep"); }
  static bool IsAQOR3DRep(const QORRep* rep) { return IsA(rep, "QOR3DRep"); }
  static bool IsAQOR3DSemanticBagRep(const QORRep* rep) { return IsA(rep, "QOR3DSemanticBagRep"); }
  static bool IsAQOR3DSimpleSphereRep(const QORRep* rep) { return IsA(rep, "QOR3DSimpleSphereRep"); }
  static bool IsAQORMonoWireRep(const QORRep* rep) { return IsA(rep, "QORMonoWireRep"); }
  static bool IsAQORSurfacicRep(const QORRep* rep) { return IsA(rep, "QORSurfacicRep"); }
  static bool IsAQORVisActor(const QORRep* rep) { return IsA(rep, "QORVisActor"); }
  static bool IsAVisPrimitiveGroupRep(const QORRep* rep) { return IsA(rep, "VisPrimitiveGroupRep"); }

 private:
  void DestroyScene();
  // Gives up the root; its content stays with whoever keeps the rep.
  HRESULT Leave();
  HRESULT TakeRoot(QORRep* root);
  // Up to date, and for whoever holds the lock.
  QORSGElementPaths& GetElementPaths();
  template <class Transaction>
  HRESULT Create(Transaction*& transaction);
  template <class Transaction>
  static HRESULT Close(Transaction*& transaction);

  QORMutex _mutex;  // held while something is made that any thread may ask for first
  std::unique_ptr<QORSceneGraphIndex> _index;
  std::unique_ptr<QORSceneGraphMetaDataManager> _metadata;
  std::unique_ptr<QORSGElementPaths> _paths;
  QORVisScene* _scene = nullptr;
  std::shared_ptr<QORSceneGraphImpl> _self;  // owns nothing
  QORRep* _root = nullptr;
  QOR3DBagRep* _displayBag = nullptr;
  QORSGExtendedData* _extendedData = nullptr;
  unsigned char _displayed = 0;
};
