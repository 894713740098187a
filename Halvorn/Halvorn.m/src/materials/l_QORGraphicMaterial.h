#pragma once

#include "System/QORExport.h"
#include "System/QORHandler.h"

class QORGraphicMaterial;
class QORVisuTexture;

// What renders and drivers know of a material beyond its public face. It belongs to its material.
class QOR_EXPORT l_QORGraphicMaterial {
 public:
  explicit l_QORGraphicMaterial(QORGraphicMaterial* owner);
  l_QORGraphicMaterial(const l_QORGraphicMaterial&) = delete;
  l_QORGraphicMaterial& operator=(const l_QORGraphicMaterial&) = delete;
  ~l_QORGraphicMaterial();
  void Reset();

  // A texture of the driver, counted.
  QORVisuTexture* GetVisuTexture() const { return _visuTexture; }
  void SetVisuTexture(QORVisuTexture* texture);
  bool ContainsSparseTexture() const { return _containsSparseTexture; }
  void SetContainsSparseTexture(bool on) { _containsSparseTexture = on; }
  unsigned IsSticker() const { return _isSticker; }
  void SetSticker(unsigned on) { _isSticker = on; }

  // A material made of others is transparent when all of them are.
  int IsTransparent() const;

 private:
  QORGraphicMaterial* const _owner;
  QORHandler<QORVisuTexture> _visuTexture;
  unsigned _isSticker = 0;
  bool _containsSparseTexture = false;
};
