#pragma once

#include "System/QORHolder.h"
#include "scenegraph/QORSGOperation.h"
#include "scenegraph/QORSGReadOnlyTransactionImpl.h"
#include "scenegraph/QORSGReadWriteTransactionImplStateTree.h"
#include "scenegraph/QORSceneGraphIndexImpl.h"
#include "scenegraph/QORSceneGraphMetaDataManagerImpl.h"

class QORSceneGraph;

// What stands behind a QORSGReadWriteTransaction: it checks and records edits, and runs them at the commit.
class QORSGReadWriteTransactionImpl : public QORSGReadOnlyTransactionImpl {
 public:
  explicit QORSGReadWriteTransactionImpl(QORSceneGraphImpl& sceneGraph);

  HRESULT MoveToRootRep() override;
  using QORSGReadOnlyTransactionImpl::MoveToRep;
  HRESULT MoveToRep(const QORUnicodeString&) override { return E_NOTIMPL; }
  HRESULT GetRepID(QORUnicodeString&) const override { return E_NOTIMPL; }
  HRESULT GetRepIndexID(QORUnicodeString&) const override { return E_NOTIMPL; }
  HRESULT GetRepMetadata(const QORUnicodeString&, QORUnicodeString&) const override { return E_NOTIMPL; }

  HRESULT AppendChildRep(QORRep* child, QORRep* parent);
  HRESULT AppendChildScene(const QORSceneGraph& scene, QORRep* parent);
  HRESULT RemoveRep(QORRep* rep, unsigned char destroy);
  HRESULT AddGPToRep(QORGraphicPrimitive* gp, QORRep* rep);
  HRESULT RemoveGPFromRep(QORGraphicPrimitive* gp, QORRep* rep);
  HRESULT SetRepIndexID(const QORUnicodeString& id, QORRep* rep);
  HRESULT SetRepMetadata(const QORUnicodeString& key, const QORUnicodeString& value, QORRep* rep);
  HRESULT ComputeBoundingElement(int mode, QORRep* rep);

  HRESULT Commit();
  HRESULT Rollback();

 protected:
  bool Contains(QORRep* rep) const override { return _tree.Contains(rep); }
  unsigned CountChildren(QORRep& rep) const override { return _tree.CountChildren(rep); }
  QORRep* GetChild(QORRep& rep, unsigned position) const override { return _tree.GetChild(rep, position); }
  QORRep* GetParent(QORRep& rep, unsigned position) const override;

 private:
  using Operation = QORSGOperation;

  // The rep, or the current one for null. Null, with one of the texts in the log, when it can't be edited.
  QORRep* GetTarget(QORRep* rep, const char* whenForeign, const char* whenNull) const;
  HRESULT Record(const Operation& operation);
  HRESULT RecordAppend(QORRep& parent, QORRep* child, const Operation& operation);

  HRESULT Run(const Operation& operation, const Operation& next);
  HRESULT Graft(QORSceneGraphImpl& other, QORRep& parent);
  HRESULT AddChild(QORRep& child, QORRep& parent);
  HRESULT RemoveChild(const Operation& operation, const Operation& next);
  // Takes names and metadata off all that is no longer in the graph.
  void SetAsideWhatLeft(QORRep& removed);
  // Gives them back to what the same commit has put somewhere else.
  void SettleMoves();

  mutable QORSGReadWriteTransactionImplStateTree _tree;  // fills itself when asked
  QORSGOperationsList _operations;
  // What a commit takes out and only its places held: it may put it somewhere else.
  std::vector<QORHolder<QORRep>> _taken;
  QORSceneGraphIndexImpl _namesAside{nullptr};
  QORSceneGraphMetaDataManagerImpl _metadataAside{nullptr};
};
