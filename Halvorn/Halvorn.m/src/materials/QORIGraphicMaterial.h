#pragma once

#include "System/QORBaseUnknown.h"
#include "System/QORString.h"

class QORGraphicMaterial;
class QORMaterialApplication;

// The materials of an application object: a stack of applications, whose top is seen. Entries are told apart
// by material, layer and a key that says who added them. Null materials are ignored.
class QOR_EXPORT QORIGraphicMaterial : public QORBaseUnknown {
  QORDeclareClass;

  virtual void AddGraphicMaterial(QORGraphicMaterial* material, int inheritance, QORString key) = 0;
  // These two turn the layer mode on for good: from then on the lower layer lies on top, and within a layer
  // the higher inheritance.
  virtual void AddGraphicMaterialWithLayer(QORGraphicMaterial* material, int inheritance, QORString key,
                                           unsigned layer) = 0;
  virtual void AddMaterialApplication(const QORMaterialApplication& application, QORString key) = 0;
  // Adds it without inheritance under the key "OldStuff", and tells the object's viewers.
  virtual void SetGraphicMaterial(QORGraphicMaterial* material) = 0;
  // With `keep` the caller gets a reference to the material; from RemoveAll one for each entry.
  virtual void RemoveGraphicMaterial(QORGraphicMaterial* material, QORString key, int keep) = 0;
  virtual void RemoveGraphicMaterialWithLayer(QORGraphicMaterial* material, QORString key, unsigned layer,
                                              int keep) = 0;
  virtual void RemoveMaterialApplication(const QORMaterialApplication& application, QORString key) = 0;
  virtual void RemoveAll(QORString key, int keep) = 0;
  // Of the top entry; null, 0 and no layer for an empty stack.
  virtual QORGraphicMaterial* GetGraphicMaterial() const = 0;
  virtual int GetInheritanceMode() const = 0;
  virtual unsigned GetTopLayer() const = 0;
  // Of all entries of the material; with null, of the top entry.
  virtual void SetInheritanceMode(int mode, QORGraphicMaterial* material) = 0;
  virtual unsigned char GetLayerMode() const = 0;
  virtual unsigned GetStackSize() const = 0;
  // From the bottom. The outputs stay when there is no such entry.
  virtual void GetElementsFromStack(const unsigned& index, QORMaterialApplication& application,
                                    QORString& key) const = 0;
  // While it is locked, nothing that is added takes the top.
  virtual void Lock() = 0;
  virtual void Unlock() = 0;
};
