#pragma once

#include "System/QORSysTypes.h"
#include "materialmodels/QORPhysicalMaterialCB.h"
#include "textures/QORVisuTextureParameters.h"

class QOR3x3Matrix;
class QOR4x4Matrix;
class QORIPhysicalMaterial;

// A physical material as the flat record of exchange documents, which holds what differs from the defaults of
// that format and names textures by their index:
//   {"diffuse": {"value": [1, 0, 0], "texture": 2}, "normalMap": 3, "coating": true}
class QOR_EXPORT QORSGPhysicalMaterialSerializer2 {
 public:
  // The members that have a type of map.
  enum Key : int32_t { eLightMap = 15 };

  // Only a faulty "uv0Transform" fails, and a file that can't be read.
  static HRESULT LoadConfiguration(const VisJSONValue& record, QORIPhysicalMaterial& material,
                                   QORPhysicalMaterialCB& textures);
  static HRESULT LoadConfigurationFromBuffer(const char* text, QORIPhysicalMaterial& material,
                                             QORPhysicalMaterialCB& textures);
  static HRESULT LoadConfiguration(const char* path, QORIPhysicalMaterial& material,
                                   QORPhysicalMaterialCB& textures);
  // Channels without a name in this format are left out.
  static HRESULT Serialize(const QORIPhysicalMaterial& material, VisJSONValue& record,
                           QORPhysicalMaterialWriteCB& textures);
  static HRESULT _InitDefaultMaterial(QORIPhysicalMaterial& material);

  // The names of channels in this format; empty and -1 for what has none.
  static std::string GetFloatParameter(KLT::ParameterFloat::Type channel);
  static std::string GetFloat3Paramter(KLT::ParameterFloat3::Type channel);
  static std::string GetMapParameter(KLT::ParameterMap::Type channel);
  static KLT::ParameterFloat::Type GetFloatParameter(const std::string& name);
  static KLT::ParameterFloat3::Type GetFloat3Paramter(const std::string& name);
  static KLT::ParameterMap::Type GetMapParameter(const std::string& name);
  static std::string GetMapType(Key key) { return key == eLightMap ? "lightMap" : ""; }
  // Linear and repeating for a word that is none.
  static QORTextureFilter GetTextureFilter(const std::string& word);
  static QORTextureWrapping GetTextureWrapping(const std::string& word);

  static bool IsMatrixEqual(const QOR3x3Matrix& a, const QOR3x3Matrix& b);
  static bool IsMatrixEqual(const QOR4x4Matrix& a, const QOR4x4Matrix& b);
  // Of four rows of four, the translation in the last.
  static QOR3x3Matrix _GetMatrix3x3(const float numbers[16]);
  static QOR4x4Matrix _GetMatrix4x4(const float numbers[16]);
  // Of three rows of three, and of four of four.
  static HRESULT _LoadMatrix3x3(const VisJSONValue& iValue, QOR3x3Matrix& matrix);
  static HRESULT _LoadMatrix4x4(const VisJSONValue& iValue, QOR4x4Matrix& matrix);
};
