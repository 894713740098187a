#pragma once

#include "scenegraph/QORSGReadOnlyTransaction.h"

class QORSGReadWriteTransactionImpl;
class QORSceneGraph;

// Records edits of a scene graph, and applies them at Commit. The cursor sees the recorded structure at once,
// appended children after the others, and goes on seeing it after a rollback: then take a new transaction. It
// knows no element identifiers, names and values: those answer E_NOTIMPL.
//
// A null rep or parent stands for the current rep. What is recorded must live until the commit. Reports tell
// why an edit is refused.
class QOR_EXPORT QORSGReadWriteTransaction : public QORSGReadOnlyTransaction {
 public:
  // The parent must be a 3D bag in the graph, and must not lie below the child: append a new bag before its
  // parts. To move a part out of a bag that goes, remove it first, then the bag.
  HRESULT AppendChildRep(QORRep* child, QORRep* parent = nullptr);
  // The root of the other graph itself, with its names and metadata. A name that is taken stays where it is,
  // and is reported.
  HRESULT AppendChildScene(const QORSceneGraph& scene, QORRep* parent = nullptr);
  // From all its parents; to destroy it takes it out of all other graphs, too. Reps that leave the graph lose
  // their names and metadata, unless the same commit appends them again: so parts are moved. A cursor on one
  // of them goes to the root.
  HRESULT RemoveRep(QORRep* rep, unsigned char destroy);

  // Here a rep that is named must be in the graph already, else E_FAIL. To one that is only appended, move
  // the cursor, and name none. Primitives are for 3D custom reps.
  HRESULT AddGPToRep(QORGraphicPrimitive* gp, QORRep* rep = nullptr);
  HRESULT RemoveGPFromRep(QORGraphicPrimitive* gp, QORRep* rep = nullptr);
  HRESULT SetRepIndexID(const QORUnicodeString& id, QORRep* rep = nullptr);
  HRESULT SetRepMetadata(const QORUnicodeString& key, const QORUnicodeString& value, QORRep* rep = nullptr);
  HRESULT ComputeBoundingElement(int mode, QORRep* rep = nullptr);

  // Stops at the first edit that fails. Those before it stay applied, and all stay recorded: roll back or
  // close then.
  HRESULT Commit();
  HRESULT Rollback();

 protected:
  friend class QORSceneGraphImpl;

  explicit QORSGReadWriteTransaction(QORSceneGraphImpl* sceneGraph);
  ~QORSGReadWriteTransaction() override = default;

 private:
  QORSGReadWriteTransactionImpl& GetEditor() const;
};
