#pragma once

#include <memory>

#include "scenegraph/QORSGTransaction.h"

class QORGraphicPrimitive;
class QORRep;
class QORSGPrimitiveReadOnlyTransaction;
class QORSGReadOnlyTransactionImpl;
class QORUnicodeString;
class VisPrimitive;

// A cursor over the reps of a scene graph, which starts on the root. A move that fails leaves it where it
// was. The rep that it stands on must not be destroyed meanwhile, as proxies are when a file is read fully.
class QOR_EXPORT QORSGReadOnlyTransaction : public QORSGTransaction {
 public:
  QORRep* GetCurrentRep() const;
  HRESULT MoveToRootRep();
  // Position 0 is the child that was added last.
  HRESULT MoveToChildRep(unsigned position);
  // Also to one outside of the graph.
  HRESULT MoveToParentRep(unsigned position);
  // Below a 3D bag; null stands for the first parent.
  HRESULT MoveToNextSibling(QORRep* parent = nullptr);
  HRESULT MoveToPrevSibling(QORRep* parent = nullptr);
  HRESULT MoveToRep(QORRep* rep);
  // By what GetRepID answered.
  HRESULT MoveToRep(const QORUnicodeString& elementID);

  // Of the current rep.
  unsigned GetChildRepCount() const;
  unsigned GetPrimitiveCount() const;
  // Null for what is only made for its readers, such as the faces of an analytic shape: those take a
  // primitive transaction.
  QORGraphicPrimitive* GetPrimitive(unsigned position) const;
  // With a reference for the caller.
  VisPrimitive* GetVisPrimitive(unsigned position) const;
  // 0 for a point rep, 1 for a wire body, 3 for a rep whose own attributes have the type of a volume, which
  // says nothing of its faces, 2 for all others; -1 without a rep.
  int GetRepDimension() const;
  // A text that leads back to the rep, also after a save and a load. It names the way through the first
  // parents: E_INVALIDARG where one of these lies outside of the graph, such as a host's store of shared
  // parts. Add those to the graph first.
  HRESULT GetRepID(QORUnicodeString& elementID) const;
  // Its first name in the index.
  HRESULT GetRepIndexID(QORUnicodeString& id) const;
  bool HasRepMetadata(const QORUnicodeString& key) const;
  HRESULT GetRepMetadata(const QORUnicodeString& key, QORUnicodeString& value) const;
  // A copy for the caller of all that a file holds of it.
  QORRep* CloneCurrentRep() const;
  // On one of its primitives; E_INVALIDARG when there is none at this position.
  HRESULT CreatePrimitiveReadOnlyTransaction(QORSGPrimitiveReadOnlyTransaction*& transaction,
                                             unsigned position);
  HRESULT ClosePrimitiveTransaction(QORSGPrimitiveReadOnlyTransaction*& transaction);

  bool IsCurrentAQOR2DBagRep() const { return IsCurrentA("QOR2DBagRep"); }
  bool IsCurrentAQOR2DCustomRep() const { return IsCurrentA("QOR2DCustomRep"); }
  bool IsCurrentAQOR2DTo3DRep() const { return IsCurrentA("QOR2DTo3DRep"); }
  bool IsCurrentAQOR3DAxisRep() const { return IsCurrentA("QOR3DAxisRep"); }
  bool IsCurrentAQOR3DBagRep() const { return IsCurrentA("QOR3DBagRep"); }
  bool IsCurrentAQOR3DBagRepWithToleranceScale() const { return IsCurrentA("QOR3DBagRepWithToleranceScale"); }
  bool IsCurrentAQOR3DCanonicalRep() const { return IsCurrentA("QOR3DCanonicalRep"); }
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
  bool IsCurrentAQOR3DSemanticBagRep() const { return IsCurrentA("QOR3DSemanticBagRep"); }
  bool IsCurrentAQORMonoWireRep() const { return IsCurrentA("QORMonoWireRep"); }
  bool IsCurrentAQORSurfacicRep() const { return IsCurrentA("QORSurfacicRep"); }

 protected:
  friend class QORSceneGraphImpl;

  explicit QORSGReadOnlyTransaction(QORSceneGraphImpl* sceneGraph);
  ~QORSGReadOnlyTransaction() override;

  // Null without a scene graph: then everything fails.
  std::unique_ptr<QORSGReadOnlyTransactionImpl> _impl;

 private:
  bool IsCurrentA(const char* className) const;
};
