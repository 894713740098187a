/*
 * Keeps a cursor on one rep of a scene graph, moves it, and answers questions about the rep it
 * stands on. The inline type questions end in IsCurrentA, and the sibling moves in MoveToSibling.
 * Membership, children and parents are asked through protected virtuals, so that the same cursor
 * can walk either the real graph or, in an editing transaction, the graph with its recorded edits.
 */
#pragma once

#include <unordered_map>

#include "scenegraph/QORSGTransaction.h"

class QOR3DBoundingSphere;
class QORGraphicPrimitive;
class QORRep;
class QORSGPrimitiveReadOnlyTransaction;
class QORUnicodeString;
class VisPrimitive;

// What stands behind a QORSGReadOnlyTransaction. A derived class shows the cursor another graph by overriding
// the protected questions.
class QOR_EXPORT QORSGReadOnlyTransactionImpl : public QORSGTransactionImpl {
 public:
  explicit QORSGReadOnlyTransactionImpl(QORSceneGraphImpl& sceneGraph);

  // Null when the cursor stands nowhere, so test it before use.
  QORRep* GetCurrentRep() const { return _current; }
  virtual HRESULT MoveToRootRep();
  HRESULT MoveToChildRep(unsigned position);
  HRESULT MoveToParentRep(unsigned position);
  // A rep can hang under several parents, so its siblings depend on which parent is meant. The two
  // directions differ just in the step, 1 or -1.
  HRESULT MoveToNextSibling(QORRep* parent = nullptr) { return MoveToSibling(parent, 1); }
  HRESULT MoveToPrevSibling(QORRep* parent = nullptr) { return MoveToSibling(parent, -1); }
  HRESULT MoveToRep(QORRep* rep);
  // A derived class that overrides this overload hides the one taking a QORRep*, unless it brings
  // that back with a using declaration, as QORSGReadWriteTransactionImpl does.
  virtual HRESULT MoveToRep(const QORUnicodeString& elementID);

  // Zero without a current rep. The count comes from the virtual CountChildren, so an editing
  // transaction includes children that are recorded but not yet committed.
  unsigned GetChildRepCount() const { return _current ? CountChildren(*_current) : 0; }
  unsigned GetPrimitiveCount() const;
  QORGraphicPrimitive* GetPrimitive(unsigned position) const;
  VisPrimitive* GetVisPrimitive(unsigned position) const;
  int GetRepDimension() const;
  HRESULT GetBoundingSphere(QOR3DBoundingSphere& sphere) const;
  virtual HRESULT GetRepID(QORUnicodeString& elementID) const;
  virtual HRESULT GetRepIndexID(QORUnicodeString& id) const;
  bool HasRepMetadata(const QORUnicodeString& key) const;
  virtual HRESULT GetRepMetadata(const QORUnicodeString& key, QORUnicodeString& value) const;
  QORRep* CloneCurrentRep() const;
  HRESULT CreatePrimitiveReadOnlyTransaction(QORSGPrimitiveReadOnlyTransaction*& transaction,
                                             unsigned position);
  HRESULT ClosePrimitiveTransaction(QORSGPrimitiveReadOnlyTransaction*& transaction);

  // The class is given by name, so this header needs no rep class. The compiler can't check the
  // spelling of these strings.
  bool IsCurrentA(const char* className) const;
  bool IsCurrentAQOR2DBagRep() const { return IsCurrentA("QOR2DBagRep"); }
  bool IsCurrentAQOR2DCustomRep() const { return IsCurrentA("QOR2DCustomRep"); }
  bool IsCurrentAQOR2DTo3DRep() const { return IsCurrentA("QOR2DTo3DRep"); }
  bool IsCurrentAQOR3DAxisRep() const { return IsCurrentA("QOR3DAxisRep"); }
  bool IsCurrentAQOR3DBagRep() const { return IsCurrentA("QOR3DBagRep"); }
  bool IsCurrentAQOR3DBagRepWithToleranceScale() const { return IsCurrentA("QOR3DBagRepWithToleranceScale"); }
  bool IsCurrentAQOR3DCanonicalRep() const { return IsCurrentA("QOR3DCanonicalRep"); }
  bool IsCurrentAQOR3DCuboidRep() const { return IsCurrentA("QOR3DCuboidRep"); }
  bool IsCurrentAQOR3DCurveRep() const { return IsCurrentA("QOR3DCurveRep"); }
  bool IsCurrentAQOR3DCurvedPipeRep() const { return IsCurrentA("QOR3DCurvedPipeRep"); }
  bool IsCurrentAQOR3DCustomRep() const { return IsCurrentA("QOR3DCustomRep"); }
  bool IsCurrentAQOR3DCylinderRep() const { return IsCurrentA("QOR3DCylinderRep"); }
  bool IsCurrentAQOR3DFilterBagRep() const { return IsCurrentA("QOR3DFilterBagRep"); }
  bool IsCurrentAQOR3DGeomRep() const { return IsCurrentA("QOR3DGeomRep"); }
  bool IsCurrentAQOR3DLineRep() const { return IsCurrentA("QOR3DLineRep"); }
  bool IsCurrentAQOR3DPlanRep() const { return IsCurrentA("QOR3DPlanRep"); }
  bool IsCurrentAQOR3DPointCloudRep() const { return IsCurrentA("QOR3DPointCloudRep"); }
  bool IsCurrentAQOR3DPointRep() const { return IsCurrentA("QOR3DPointRep"); }
  bool IsCurrentAQOR3DRep() const { return IsCurrentA("QOR3DRep"); }
  bool IsCurrentAQOR3DSemanticBagRep() const { return IsCurrentA("QOR3DSemanticBagRep"); }
  bool IsCurrentAQOR3DSimpleSphereRep() const { return IsCurrentA("QOR3DSimpleSphereRep"); }
  bool IsCurrentAQORMonoWireRep() const { return IsCurrentA("QORMonoWireRep"); }
  bool IsCurrentAQORSurfacicRep() const { return IsCurrentA("QORSurfacicRep"); }
  bool IsCurrentAVisPrimitiveGroupRep() const { return IsCurrentA("VisPrimitiveGroupRep"); }

 protected:
  // This and the next three must describe the same graph: override them together, as the editing
  // transaction does by answering them from its state tree.
  virtual bool Contains(QORRep* rep) const;
  // Takes a reference, so the caller has to rule out a null rep first.
  virtual unsigned CountChildren(QORRep& rep) const;
  // Null beyond the last.
  virtual QORRep* GetChild(QORRep& rep, unsigned position) const;
  virtual QORRep* GetParent(QORRep& rep, unsigned position) const;

  // Derived classes may set it directly, and use it as the target when no rep is named.
  QORRep* _current;

 private:
  HRESULT MoveTo(QORRep* rep);
  HRESULT MoveDown(QORRep& parent, unsigned position);
  HRESULT MoveToSibling(QORRep* parent, int step);
  unsigned FindCurrent(QORRep& parent) const;

  // Where the cursor last stood in large bags, so that a walk needn't search them at each step.
  std::unordered_map<const QORRep*, unsigned> _lastPositions;
};
