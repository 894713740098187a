#pragma once

#include <memory>
#include <vector>

#include "materials/QORIGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"

class QORNotification;

// Answers QORIGraphicMaterial, which describes the operations, for the object that it extends. Changes of the
// materials that are seen (the top one, and those under decals) become model events of the object.
class QOR_EXPORT QORExtIGraphicMaterial : public QORBaseUnknown {
  QORDeclareClass;

  // The types of the QORModifyAttribut events.
  enum Change : int { MaterialSet = 0, MaterialChanged = 2, MappingChanged = 3 };

  QORExtIGraphicMaterial();
  QORExtIGraphicMaterial(const QORExtIGraphicMaterial& source);
  QORExtIGraphicMaterial& operator=(const QORExtIGraphicMaterial& source);
  ~QORExtIGraphicMaterial() override;

  void AddGraphicMaterial(QORGraphicMaterial* material, int inheritance, QORString key);
  void AddGraphicMaterialWithLayer(QORGraphicMaterial* material, int inheritance, QORString key,
                                   unsigned layer);
  void AddMaterialApplication(const QORMaterialApplication& application, QORString key);
  void SetGraphicMaterial(QORGraphicMaterial* material);
  void RemoveGraphicMaterial(QORGraphicMaterial* material, QORString key, int keep);
  void RemoveGraphicMaterialWithLayer(QORGraphicMaterial* material, QORString key, unsigned layer, int keep);
  void RemoveMaterialApplication(const QORMaterialApplication& application, QORString key);
  void RemoveAll(QORString key, int keep);
  QORGraphicMaterial* GetGraphicMaterial() const;
  int GetInheritanceMode() const;
  unsigned GetTopLayer() const;
  void SetInheritanceMode(int mode, QORGraphicMaterial* material);
  unsigned char GetLayerMode() const;
  unsigned GetStackSize() const;
  void GetElementsFromStack(const unsigned& index, QORMaterialApplication& application, QORString& key) const;
  void Lock();
  void Unlock();
  void SetLayerMode(unsigned char on) { _layerMode = on; }

 protected:
  // They add and leave the layer mode.
  void InitMaterial(QORGraphicMaterial* material, int inheritance, const QORString& key);
  void InitMaterialWithLayer(QORGraphicMaterial* material, int inheritance, const QORString& key,
                             unsigned layer);
  virtual void InitMaterialApplication(const QORMaterialApplication& application, const QORString& key);
  int IsInStack(const QORGraphicMaterial* material) const;

 private:
  struct Entry;
  using Stack = std::vector<std::unique_ptr<Entry>>;

  const QORMaterialApplication* GetTop() const;
  Stack::iterator Find(const QORMaterialApplication& application, const QORString& key);
  void _AddCallbacks();
  void _RemoveCallbacks();
  void InterpreteMaterialNotification(const char*, void*, QORNotification* notification, void*, int);
  void Dispatch(Change change);

  Stack _stack;  // from the bottom
  bool _isLocked = false;
  unsigned char _layerMode = 0;
};

// For the dictionary; an application enters it for its own classes.
QOR_EXPORT QORBaseUnknown* CreateTIEQORIGraphicMaterialQORExtIGraphicMaterial(QORBaseUnknown* object);
