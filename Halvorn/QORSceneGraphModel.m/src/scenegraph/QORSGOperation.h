#pragma once

#include <vector>

#include "System/QORSysTypes.h"
#include "System/QORUnicodeString.h"
#include "graph/QORRepWeakRef.h"

// One edit that a read-write transaction has recorded. It owns neither its rep nor its object. Reps that take
// the places of others until it is committed are meant from then on; those that are destroyed are null.
class QORSGOperation {
 public:
  enum QORSGOperationVerb : int32_t { SGOpAdd = 1, SGOpRemove = 2, SGOpSet = 3 };
  enum QORSGOperationObjectType : int32_t {
    SGObjSceneGraph = 1,      // the object is a QORSceneGraphImpl
    SGObjIndexID = 2,         // the name is the identifier
    SGObjMetadata = 3,        // name and value are the pair
    SGObjRep = 4,             // the object is a QORRep
    SGObjGP = 5,              // the object is a QORGraphicPrimitive
    SGObjBoundingElement = 7  // the mode stands in place of the object
  };
  // What becomes of a rep that was removed.
  enum QORSGOperationObjectLifeCycle : int32_t { SGLifeDestroy = 0, SGLifeKeep = 1 };

  QORSGOperation() = default;
  QORSGOperation(QORSGOperationVerb verb, QORRep* parentRep, void* object, QORSGOperationObjectType type,
                 unsigned objectSize, const QORUnicodeString& name = {}, const QORUnicodeString& value = {})
      : _name(name),
        _value(value),
        _parentRep(parentRep),
        _objectRep(type == SGObjRep ? static_cast<QORRep*>(object) : nullptr),
        _object(object),
        _verb(verb),
        _objectSize(objectSize),
        _type(type) {}

  QORSGOperationVerb GetVerb() const { return _verb; }
  // The rep that is edited.
  QORRep* GetParentRep() const { return _parentRep.GiveRep(); }
  void* GetObject() const { return _type == SGObjRep ? _objectRep.GiveRep() : _object; }
  QORSGOperationObjectType GetObjectType() const { return _type; }
  unsigned GetObjectSize() const { return _objectSize; }
  const QORUnicodeString& GetParamName() const { return _name; }
  const QORUnicodeString& GetParamValue() const { return _value; }
  QORSGOperationObjectLifeCycle GetObjectLifeCycle() const { return _lifeCycle; }
  void SetObjectLifeCycle(QORSGOperationObjectLifeCycle lifeCycle) { _lifeCycle = lifeCycle; }

 private:
  QORUnicodeString _name, _value;
  QORRep_WR _parentRep, _objectRep;
  void* _object = nullptr;
  QORSGOperationVerb _verb{};
  unsigned _objectSize = 0;
  QORSGOperationObjectType _type{};
  QORSGOperationObjectLifeCycle _lifeCycle = SGLifeDestroy;
};

class QORSGOperationsList {
 public:
  HRESULT AppendOperation(const QORSGOperation& operation) {
    _operations.push_back(operation);
    return S_OK;
  }
  HRESULT GetOperation(QORSGOperation& operation, unsigned index) const {
    if (index >= GetSize()) return E_FAIL;
    operation = _operations[index];
    return S_OK;
  }
  unsigned GetSize() const { return static_cast<unsigned>(_operations.size()); }
  void Clear() { _operations.clear(); }

 private:
  std::vector<QORSGOperation> _operations;
};
