#pragma once

#include "System/QORHolder.h"
#include "scenegraph/QORSGPrimitiveList.h"
#include "scenegraph/QORSGPrimitiveReadOnlyTransaction.h"
#include "scenegraph/QORSGTransaction.h"
#include "scenegraph/SGPrimHelper.h"

class QORRep;

// What stands behind a QORSGPrimitiveReadOnlyTransaction.
class QORSGPrimitiveReadOnlyTransactionImpl : public QORSGTransactionImpl {
 public:
  // On no primitive until it is attached.
  QORSGPrimitiveReadOnlyTransactionImpl(QORSceneGraphImpl& sceneGraph, QORRep& rep);
  ~QORSGPrimitiveReadOnlyTransactionImpl() override;

  // Nothing changes when the rep has none there.
  HRESULT Attach(int64_t position);
  int GetPrimitiveIndex() const { return _position; }
  QORGraphicPrimitive* GetCurrentPrimitive() const { return _gp.get(); }
  VisPrimitive* GetCurrentVisPrimitive() const { return _visPrimitive.get(); }

  HRESULT GetPrimitiveID(QORUnicodeString& id) const;
  unsigned GetBufferSize(QORSGPrimitiveBufferType type) const;
  HRESULT FillBuffer(void* buffer, unsigned size, QORSGPrimitiveBufferType type) const;

 private:
  // Made when first needed, since reading a face may unpack it. Null for a class without one.
  const SGPrimHelper* GetHelper() const;
  uint64_t ComputeSize(QORSGPrimitiveBufferType type) const;

  QORRep& _rep;
  std::optional<QORSGPrimitiveList> _primitives;  // made when first needed
  int _position = -1;
  QORHolder<QORGraphicPrimitive> _gp;
  QORHolder<VisPrimitive> _visPrimitive;
  mutable std::unique_ptr<SGPrimHelper> _helper;
};
