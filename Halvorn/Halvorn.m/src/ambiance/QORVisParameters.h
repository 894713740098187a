#pragma once

#include <memory>

#include "Math/QORMathPoint.h"
#include "System/QORListVal.h"
#include "System/QORSysTypes.h"

class IVisTexturePtr;
class QOR4x4Matrix;
class QORVisColorf;
class l_QORVisParameters;

// Named and typed settings, in the order of their creation: how ambiances, effects and passes hand theirs out
// and take them back. A value; the flags of a parameter are its owner's, and only kept here.
//
// A setter answers S_OK when the value changed and S_FALSE when it is what it was. One of another type or
// with other flags starts the parameter anew. A getter answers E_FAIL, and leaves its outputs alone, unless
// the name has its type.
class QOR_EXPORT QORVisParameters {
 public:
  enum EParamType : int {
    Value = 1,
    ColorRGBA = 2,
    ColorRGB = 3,
    Direction = 4,
    Vector = 5,
    Position = 6,
    Vector2D = 7,
    Position2D = 8,
    State = 9,
    Bool = 10,
    TextureName = 11,
    Texture = 12,
    String = 13,
    ShaderOption = 14,
    UVTransfo = 15,
    Matrix = 16
  };
  enum EModificationMode : int {
    ModifyOnly = 1,  // names, types and flags are settled: a setter of another name or type answers E_FAIL
    ModifyAndAdd = 2
  };

  QORVisParameters();
  QORVisParameters(const QORVisParameters& other);
  QORVisParameters& operator=(const QORVisParameters& other);
  ~QORVisParameters();

  // A float, at first between 0 and 1 in steps of 0.01.
  HRESULT SetParamValue(const char* name, float value, unsigned flags = 0);
  HRESULT SetParamValue(const char* name, float value, float lower, float upper, float step,
                        unsigned flags = 0);
  HRESULT GetParamValue(const char* name, float& value) const;
  HRESULT GetParamValue(const char* name, float& value, float& lower, float& upper, float& step) const;

  // One of several states, at first from 0 to 100. In a text each of their names ends with ";".
  HRESULT SetParamState(const char* name, int value, unsigned flags = 0);
  HRESULT SetParamState(const char* name, int value, int lower, int upper, unsigned flags = 0);
  HRESULT SetParamState(const char* name, int value, const QORListValQORUnicodeString& names,
                        unsigned flags = 0);
  HRESULT SetParamState(const char* name, int value, const QORUnicodeString& names, unsigned flags = 0);
  HRESULT GetParamState(const char* name, int& value) const;
  // Appends the names. When the list then has any, the bounds are 0 and their number.
  HRESULT GetParamState(const char* name, int& value, int& lower, int& upper,
                        QORListValQORUnicodeString& names) const;

  HRESULT SetParamBool(const char* name, bool value, unsigned flags = 0);
  HRESULT GetParamBool(const char* name, bool& value) const;
  HRESULT SetParamString(const char* name, const QORString& value, unsigned flags = 0);
  HRESULT GetParamString(const char* name, QORString& value) const;
  HRESULT SetParamShaderOption(const char* name, bool on, unsigned option);
  HRESULT GetParamShaderOption(const char* name, bool& on, unsigned& option) const;

  HRESULT SetParamColorRGB(const char* name, const QORVisColorf& color, unsigned flags = 0);
  HRESULT SetParamColorRGBA(const char* name, const QORVisColorf& color, unsigned flags = 0);
  HRESULT GetParamColor(const char* name, QORVisColorf& color) const;

  HRESULT SetParamTexture(const char* name, const QORString& fileName, unsigned flags = 0);
  HRESULT SetParamTexture(const char* name, const IVisTexturePtr& texture, unsigned flags = 0);
  HRESULT GetParamTexture(const char* name, QORString& fileName) const;
  // Null when it fails.
  HRESULT GetParamTexture(const char* name, IVisTexturePtr& texture) const;

  HRESULT SetParamDirection(const char* name, const QORMathDirectionf& direction, unsigned flags = 0);
  HRESULT GetParamDirection(const char* name, QORMathDirectionf& direction) const;
  HRESULT SetParamVector(const char* name, const QORMathVector& vector, unsigned flags = 0);
  HRESULT SetParamVector(const char* name, const QORMathVectorf& vector, unsigned flags = 0);
  HRESULT GetParamVector(const char* name, QORMathVector& vector) const;
  // Zero when it fails.
  HRESULT GetParamVector(const char* name, QORMathVectorf& vector) const;
  HRESULT SetParamPosition(const char* name, const QORMathPoint& position, unsigned flags = 0);
  HRESULT GetParamPosition(const char* name, QORMathPoint& position) const;
  HRESULT SetParamVector2D(const char* name, const QORMathVector2Df& vector, unsigned flags = 0);
  HRESULT GetParamVector2D(const char* name, QORMathVector2Df& vector) const;
  HRESULT SetParamPosition2D(const char* name, const QORMathPoint2D& position, unsigned flags = 0);
  HRESULT GetParamPosition2D(const char* name, QORMathPoint2D& position) const;
  HRESULT SetParamMatrix(const char* name, const QOR4x4Matrix& matrix, unsigned flags = 0);
  HRESULT GetParamMatrix(const char* name, QOR4x4Matrix& matrix) const;

  // The rotation is in degrees.
  HRESULT SetParamUVTransfo(const char* name, const QORMathVector2Df& scale, const QORMathVector2Df& offset,
                            float rotation, unsigned flags = 0);
  HRESULT GetParamUVTransfo(const char* name, QORMathVector2Df& scale, QORMathVector2Df& offset,
                            float& rotation) const;
  // What texture coordinates go through.
  HRESULT GetParamUVTransfo(const char* name, QOR4x4Matrix& matrix) const;

  // The parameters by their place.
  unsigned GetParamNumber() const;
  HRESULT GetParamName(unsigned index, QORString& name) const;
  HRESULT GetParamName(unsigned index, QORString& name, EParamType& type) const;
  HRESULT GetParamName(unsigned index, QORString& name, EParamType& type, unsigned& flags) const;
  unsigned IsParamAvailable(const char* name) const;

  void SetModificationMode(EModificationMode mode);
  void EmptyParams();
  // The parameter keeps its place; one that had the new name goes.
  HRESULT ReplaceParamName(const char* oldName, const char* newName);
  // Takes over all of the other's parameters, each name between the two texts, which may be null.
  void Update(const QORVisParameters& other, const char* prefix, const char* suffix);

  // Names, types and values count; order, flags, bounds and the names of states don't.
  int operator!=(const QORVisParameters& other) const;
  bool IsSameShaderOptions(const QORVisParameters& other) const;

 private:
  const std::unique_ptr<l_QORVisParameters> _letter;
};
