#pragma once

#include <memory>

#include "System/QORExport.h"
#include "System/QORHandler.h"

class QORGraphicMaterial;
class QORIShader;
class QORShaderAbstraction;
class QORVisuTexture;
struct QORIShaderDesc;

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

  // Writes the code of the material's effect, if there is any, into a file.
  void DumpShaderCode(const char* path) const;
  // False for the effects that are built in.
  static bool IsStreamable(const QORIShader* shader);
  // What a file said of the effect, until the reader of the application takes it for conversion.
  void CaptureShaderDesc(const QORShaderAbstraction& abstraction);
  std::unique_ptr<QORIShaderDesc> TakeShaderDesc();

 private:
  QORGraphicMaterial* const _owner;
  QORHandler<QORVisuTexture> _visuTexture;
  std::unique_ptr<QORIShaderDesc> _shaderDesc;
  unsigned _isSticker = 0;
  bool _containsSparseTexture = false;
};
